import { randomUUID } from 'node:crypto'
import { createWriteStream, mkdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { FastifyRequest } from 'fastify'
import type { ServerContext } from '../db/context'
import { refuse, type Upload } from './endpoint'

/** The largest file that a request may bring, in bytes: administrators send films, everybody else lesson files. */
const fileLimit = (role: number) => (role === 1 ? 4 * 2 ** 30 : 100 * 2 ** 20)

/** Texts are held in memory: bytes of one, and how many. */
const textLimits = { fieldSize: 2 ** 20, fields: 100 }

const placeOf = ({ folder }: ServerContext) => join(folder, 'work')

/** What an earlier run of the server was killed over. */
export const clearUploads = (context: ServerContext) => rmSync(placeOf(context), { recursive: true, force: true })

/**
 * Reads a multipart form. Its texts are the request's body; a name sent several times gives a list. Its files wait in a
 * folder of their own until the request is answered: whoever keeps one moves it away, which is a rename.
 */
export async function readForm(request: FastifyRequest, context: ServerContext) {
  const place = join(placeOf(context), randomUUID())
  const remove = () => rmSync(place, { recursive: true, force: true })
  const fields = new Map<string, unknown>()
  const files: Upload[] = []
  mkdirSync(place, { recursive: true })
  try {
    for await (const part of request.parts({ limits: { fileSize: fileLimit(request.caller.Role), ...textLimits } })) {
      if (part.type === 'field') {
        if (part.valueTruncated) refuse('上传的内容太大！')
        const before = fields.get(part.fieldname)
        fields.set(part.fieldname, before === undefined ? part.value : [before, part.value].flat())
      } else {
        const path = join(place, String(files.length))
        await pipeline(part.file, createWriteStream(path))
        files.push({ field: part.fieldname, name: part.filename, path, size: statSync(path).size })
      }
    }
  } catch (error) {
    remove()
    throw error
  }
  return { body: Object.fromEntries(fields), files, remove }
}
