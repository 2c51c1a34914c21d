// A bare Fastify that answers from memory what the real server answered, as `replies.json` in the data folder holds it.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import Fastify from 'fastify'

const recorded: Record<string, string> = JSON.parse(readFileSync(join(process.env.DATA!, 'replies.json'), 'utf8'))
const replies = new Map(Object.entries(recorded).map(([path, base64]) => [path, Buffer.from(base64, 'base64')]))
const app = Fastify()
app.all('/*', (request, reply) => void reply.send(replies.get(request.url)))
console.log(await app.listen({ port: 0, host: '127.0.0.1', backlog: 8192 }))
