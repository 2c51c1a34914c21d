import { createReadStream } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import { refuse } from '../../http/endpoint'
import { newName } from '../../media/files'
import { maxJsonNodes, countJsonNodes } from '../../http/limits'

/** Bytes: a file unpacked, and its records without their media. */
const limits = { unpacked: 2 ** 30, records: 64 * 2 ** 20, media: 20_000 }

/** How the content of a file begins. Quotes inside of texts are escaped, so that no text can pass for it. */
const beginning = /"(\w{1,9}filecontent\w{0,9})":\s*"data:[\w/+.;=-]*;base64,/
/** Characters: the longest such beginning. */
const longest = 300

/** A file that came with the records: what stands for it there, in which field, and where it waits. */
export interface Medium {
  name: string
  field: string
  path: string
}

/** Reads a lesson file, packed or not. Its media go into files beside it while it streams by, so its size does not matter. */
export async function unpack(path: string): Promise<{ records: unknown; media: Medium[] }> {
  const media: Medium[] = []
  const texts: Buffer[] = []
  const size = { unpacked: 0, records: 0, parts: 0 }
  let medium: FileHandle | undefined
  /** why reading ended early: the streams themselves only tell that it did */
  let reason: unknown

  function keep(text: string) {
    size.records += text.length
    size.parts += countJsonNodes(text)
    if (size.records > limits.records || size.parts >= maxJsonNodes) refuse('课件文件太大！')
    texts.push(Buffer.from(text, 'latin1'))
  }

  /** Puts what was read where it belongs, and answers the rest that has to wait for more. */
  async function sort(read: string): Promise<string> {
    if (medium) {
      const end = read.indexOf('"')
      const length = end < 0 ? read.length - (read.length % 4) : end
      await medium.appendFile(Buffer.from(read.slice(0, length), 'base64'))
      if (end < 0) return read.slice(length)
      await medium.close()
      medium = undefined
      return sort(read.slice(end))
    }
    const found = beginning.exec(read)
    if (!found) {
      const length = Math.max(0, read.length - longest)
      keep(read.slice(0, length))
      return read.slice(length)
    }
    const [name, field] = [newName(), found[1]!]
    keep(`${read.slice(0, found.index)}"${field}":"${name}`)
    if (media.push({ name, field, path: `${path}.${name}` }) > limits.media) refuse('课件文件太大！')
    medium = await open(`${path}.${name}`, 'w')
    return sort(read.slice(found.index + found[0].length))
  }

  try {
    await pipeline(
      createReadStream(path),
      (await isPacked(path)) ? createGunzip({ chunkSize: 2 ** 18 }) : new PassThrough(),
      async (file) => {
        let waiting = ''
        try {
          for await (const chunk of file as AsyncIterable<Buffer>) {
            size.unpacked += chunk.length
            if (size.unpacked > limits.unpacked) refuse('课件文件太大！')
            waiting = await sort(waiting + chunk.toString('latin1'))
          }
          keep(waiting)
        } catch (error) {
          throw (reason = error)
        }
      },
    )
    return { records: JSON.parse(Buffer.concat(texts).toString()), media }
  } catch (error) {
    throw reason ?? error
  } finally {
    await medium?.close()
  }
}

async function isPacked(path: string) {
  const file = await open(path)
  try {
    const { buffer } = await file.read(Buffer.alloc(2), 0, 2, 0)
    return buffer.toString('hex') === '1f8b'
  } finally {
    await file.close()
  }
}
