import { randomUUID } from 'node:crypto'
import { createWriteStream, mkdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { FastifyRequest } from 'fastify'
import { InvalidValue } from '../db/checkValue'
import { type ServerContext, workRoot } from '../db/context'
import { Refusal, refuse, type Upload } from './endpoint'
import { checkFreeSpace } from './freeSpace'
import { maxLessonFileMegabytes } from '../../records/limits'
import { roles } from '../../records/user'

/** Administrators upload films; everybody else at most lesson files. */
const maxFileBytes = (role: number) => (role === roles.administrator ? 4 * 2 ** 30 : maxLessonFileMegabytes * 2 ** 20)

/** Text fields are held in memory, so their size in bytes and their number are limited. */
const fieldLimits = { fieldSize: 2 ** 20, fields: 100 }

/** Free space is checked each time that this much has arrived. What a child says or writes for recognition is less, and isn't kept. */
const checkedBytes = 2 ** 20

async function* whileSpaceIsFree(context: ServerContext, file: AsyncIterable<Buffer>) {
  let unchecked = 0
  for await (const chunk of file) {
    if ((unchecked += chunk.length) > checkedBytes) {
      checkFreeSpace(context)
      unchecked = 0
    }
    yield chunk
  }
}

/** Deletes the temporary files that a killed server left behind. */
export const clearWorkFolders = (context: ServerContext) => rmSync(workRoot(context.folder), { recursive: true, force: true })

/**
 * Reads a multipart form. Its text fields become the request's body, and a repeated name gives an array. Its files are saved
 * in a temporary folder that `remove` deletes after the reply; a handler that needs a file moves it away.
 */
export async function readMultipart(request: FastifyRequest, context: ServerContext) {
  const uploadFolder = join(workRoot(context.folder), randomUUID())
  const size = Number(request.headers['content-length'] ?? 0)
  if (size > checkedBytes) checkFreeSpace(context, size)
  const remove = () => rmSync(uploadFolder, { recursive: true, force: true })
  const fields = new Map<string, unknown>()
  const files: Upload[] = []
  mkdirSync(uploadFolder, { recursive: true, mode: 0o700 })
  try {
    for await (const part of request.parts({ limits: { fileSize: maxFileBytes(request.caller.Role), ...fieldLimits } })) {
      if (part.type === 'field') {
        if (part.valueTruncated) refuse('上传的内容太大！')
        const before = fields.get(part.fieldname)
        fields.set(part.fieldname, before === undefined ? part.value : [before, part.value].flat())
      } else {
        // Browsers escape the quotation marks of a filename.
        const name = part.filename.replaceAll('%22', '"')
        const path = join(uploadFolder, String(files.length))
        await pipeline(whileSpaceIsFree(context, part.file), createWriteStream(path))
        files.push({ field: part.fieldname, name, path, size: statSync(path).size })
      }
    }
  } catch (error) {
    remove()
    // A browser reads the reason only if the rest of its upload is taken.
    request.raw.unpipe().resume()
    // The parser's errors have no status. Only those of the disk are the server's own.
    const isMalformed = error instanceof Error && !(error instanceof Refusal || 'syscall' in error || 'statusCode' in error)
    throw isMalformed ? new InvalidValue() : error
  }
  return { body: Object.fromEntries(fields), files, remove }
}
