import { createReadStream } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import { refuse } from '../../http/endpoint'
import { newName } from '../../media/files'
import { maxJsonNodes, countJsonNodes } from '../../http/limits'

/** Limits on a file: its size after decompression, the size of its JSON without the media, and the number of media. */
const limits = { unpackedBytes: 2 ** 30, jsonBytes: 64 * 2 ** 20, mediaFiles: 20_000 }

/** Matches a content field up to its base64 data. Quotes inside texts are escaped, so no text can be mistaken for one. */
const contentStart = /"(\w{1,9}filecontent\w{0,9})":\s*"data:[\w/+.;=-]*;base64,/
/** This many characters at the end of a chunk are held back, because a match of `contentStart` may begin in them. */
const maxContentStartLength = 300

/** A media file that was embedded in a lesson file. */
export interface EmbeddedFile {
  /** the text that replaces its data URL in the JSON */
  placeholder: string
  /** the content field that held it */
  field: string
  /** the temporary file that it was written to */
  path: string
}

/** Parses a lesson file, gzipped or not. Its media are streamed into temporary files beside it, so they never fill the memory. */
export async function unpack(path: string): Promise<{ json: unknown; media: EmbeddedFile[] }> {
  const media: EmbeddedFile[] = []
  const jsonChunks: Buffer[] = []
  const totals = { unpackedBytes: 0, jsonBytes: 0, jsonNodes: 0 }
  let openFile: FileHandle | undefined
  /** The error that stopped reading. The pipeline itself reports only that it was aborted. */
  let cause: unknown

  function appendJson(text: string) {
    totals.jsonBytes += text.length
    totals.jsonNodes += countJsonNodes(text)
    if (totals.jsonBytes > limits.jsonBytes || totals.jsonNodes >= maxJsonNodes) refuse('课件文件太大！')
    jsonChunks.push(Buffer.from(text, 'latin1'))
  }

  /** Appends input to the open media file or to the JSON. Returns the remainder that can't be handled until more arrives. */
  async function consume(input: string): Promise<string> {
    if (openFile) {
      const end = input.indexOf('"')
      // Base64 decodes in groups of four characters.
      const length = end < 0 ? input.length - (input.length % 4) : end
      await openFile.appendFile(Buffer.from(input.slice(0, length), 'base64'))
      if (end < 0) return input.slice(length)
      await openFile.close()
      openFile = undefined
      return consume(input.slice(end))
    }
    const match = contentStart.exec(input)
    if (!match) {
      const length = Math.max(0, input.length - maxContentStartLength)
      appendJson(input.slice(0, length))
      return input.slice(length)
    }
    const [name, field] = [newName(), match[1]!]
    appendJson(`${input.slice(0, match.index)}"${field}":"${name}`)
    if (media.push({ placeholder: name, field, path: `${path}.${name}` }) > limits.mediaFiles) refuse('课件文件太大！')
    openFile = await open(`${path}.${name}`, 'w')
    return consume(input.slice(match.index + match[0].length))
  }

  try {
    await pipeline(
      createReadStream(path),
      (await isGzipped(path)) ? createGunzip({ chunkSize: 2 ** 18 }) : new PassThrough(),
      async (file) => {
        let remainder = ''
        try {
          for await (const chunk of file as AsyncIterable<Buffer>) {
            totals.unpackedBytes += chunk.length
            if (totals.unpackedBytes > limits.unpackedBytes) refuse('课件文件太大！')
            remainder = await consume(remainder + chunk.toString('latin1'))
          }
          appendJson(remainder)
        } catch (error) {
          throw (cause = error)
        }
      },
    )
    return { json: JSON.parse(Buffer.concat(jsonChunks).toString()), media }
  } catch (error) {
    throw cause ?? error
  } finally {
    await openFile?.close()
  }
}

/** Checks for the two magic bytes that begin a gzip file. */
async function isGzipped(path: string) {
  const file = await open(path)
  try {
    const { buffer } = await file.read(Buffer.alloc(2), 0, 2, 0)
    return buffer.toString('hex') === '1f8b'
  } finally {
    await file.close()
  }
}
