import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import sharp from 'sharp'
import { sysNodes } from '../../records/sys'
import type { ServerContext } from '../db/context'
import { generatedMedia } from '../seed/media'

type Fields = Record<string, string | number | File>

async function images({ n, size }: Fields) {
  const [width = 0, height = 0] = String(size).split('x').map(Number)
  const picture = sharp({ create: { width, height, channels: 3, background: 'teal' } })
  const b64_json = (await picture.png().toBuffer()).toString('base64')
  return JSON.stringify({ data: Array.from({ length: Number(n) }, () => ({ b64_json })) })
}

/**
 * Starts a stand-in for an outside service on the loopback interface. It checks the bearer, the model and the required fields
 * as a real service does. `service.setUp(context)` enters it into a server's system table.
 */
export async function startOutsideService() {
  const jobs: Record<string, [model: string, required: string[], reply: (fields: Fields) => unknown]> = {
    '/v1/audio/speech': ['speaker', ['input', 'voice'], () => readFileSync(join(generatedMedia, 'right.mp3'))],
    '/v1/audio/transcriptions': ['listener', ['file', 'language'], () => JSON.stringify({ text: service.transcript })],
    '/v1/images/generations': ['painter', ['prompt', 'size', 'n'], images],
    '/v1/images/edits': ['editor', ['image', 'prompt', 'size', 'n'], images],
  }

  const server = createServer(async (request, response) => {
    const { url: path = '', headers } = request
    const type = headers['content-type'] ?? ''
    const body = new Response(Buffer.concat(await request.toArray()), { headers: { 'content-type': type } })
    const fields: Fields = type.includes('json') ? await body.json() : Object.fromEntries(await body.formData())
    service.requests.push({ path, fields })
    const reject = (status: number) => response.writeHead(status).end(JSON.stringify({ error: headers.authorization ?? '' }))

    if (service.fault === 'silence') return
    if (service.fault === 'empty') return response.end()
    if (service.fault === 'rubbish') return response.end('<html>rubbish</html>')
    if (service.fault === 'redirect') return response.writeHead(307, { location: '/elsewhere' }).end()
    if (service.fault === 'unauthorized') return reject(401)
    if (path === '/token') {
      const isValid =
        fields.grant_type === 'client_credentials' && fields.client_id === 'key' && fields.client_secret === 'secret'
      return isValid ? response.end(JSON.stringify({ access_token: 'fresh' })) : reject(400)
    }
    if (!['Bearer key', 'Bearer fresh'].includes(headers.authorization ?? '')) return reject(401)
    if (!jobs[path]) return reject(404)
    const [model, required, reply] = jobs[path]
    return fields.model === model && required.every((name) => fields[name]) ? response.end(await reply(fields)) : reject(400)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  const keys = { url: `${address}/v1`, apiKey: 'key', secretKey: 'secret', tokenurl: '', token: '' }
  const service = {
    /** It accepts the client "key" with the secret "secret", and issues the token "fresh". */
    tokenurl: `${address}/token`,
    requests: [] as { path: string; fields: Fields }[],
    /** what every recording is heard as */
    transcript: '你好',
    /** how every request fails while this is set */
    fault: undefined as 'unauthorized' | 'rubbish' | 'empty' | 'silence' | 'redirect' | undefined,
    /** the values of each directory of the system table, by title */
    settings: {
      [sysNodes.speechKeys]: { ...keys, speechModel: 'speaker', transcriptionModel: 'listener' },
      [sysNodes.drawingKeys]: { ...keys, generationModel: 'painter', editModel: 'editor' },
    },
    /** Writes the settings, with any overrides, and clears the fault and the recorded requests. */
    setUp({ tables: { syss } }: ServerContext, overrides: Record<string, string> = {}) {
      Object.assign(service, { fault: undefined, requests: [] })
      for (const [node, values] of Object.entries(service.settings)) {
        const Pid = Number(node)
        syss.remove(syss.ids({ Pid }))
        for (const [Title, Vstring] of Object.entries({ ...values, ...overrides })) syss.insert({ Pid, Title, Vstring })
      }
    },
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
  return service
}
