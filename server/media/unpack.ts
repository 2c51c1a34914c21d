import { createReadStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { PassThrough, pipeline } from 'node:stream'
import { createGunzip } from 'node:zlib'
import {
  type EmbeddedMedium,
  type JsonLimits,
  JsonTooLarge,
  type MediumPlace,
  readJsonWithMedia,
  UnreadableMedium,
} from '../../records/jsonWithMedia'
import { refuse } from '../http/endpoint'
import { maxJsonNodes } from '../http/limits'
import { limitConcurrency } from '../services/limitConcurrency'
import { newName } from './files'
import { readHeader } from './inspect'

const limits: JsonLimits = { valueBytes: 2 ** 28, textLength: 2 ** 26, nodes: maxJsonNodes, media: 20_000 }
const maxUnpackedBytes = 2 ** 30
/** The parser needs some fifty bytes of memory for every unpaired `\ud800`. Real files have only those of their emoji. */
const maxSurrogateEscapes = 1_000_000

/** Every file that is being read holds one medium in memory. */
const inTurn = limitConcurrency(2)

/** A medium of an unpacked file. */
export interface EmbeddedFile extends MediumPlace {
  /** the text that replaces its data URL in the record */
  placeholder: string
  /** the temporary file that it was written to */
  path: string
}

/** Yields the content of a file, gzipped or not. */
async function* contentOf(path: string) {
  const isGzipped = (await readHeader(path)).startsWith('\x1f\x8b')
  const content = isGzipped ? createGunzip({ chunkSize: 2 ** 18 }) : new PassThrough()
  // An error of the pipeline also ends the loop below.
  pipeline(createReadStream(path), content, () => {})
  let [bytes, surrogateEscapes] = [0, 0]
  for await (const chunk of content as AsyncIterable<Buffer>) {
    bytes += chunk.length
    surrogateEscapes += chunk.toString('latin1').match(/\\ud/gi)?.length ?? 0
    if (bytes > maxUnpackedBytes || surrogateEscapes > maxSurrogateEscapes) throw new JsonTooLarge()
    yield chunk
  }
}

/**
 * Parses an uploaded file of JSON with embedded media, and writes the media into temporary files beside it. `label` is
 * what refusals call the file, such as 课件文件.
 */
export async function unpack(path: string, label: string): Promise<{ json: unknown; media: EmbeddedFile[] }> {
  const media: EmbeddedFile[] = []

  async function writeMedium({ field, records, base64 }: EmbeddedMedium) {
    // Node skips what is not base64 without an error.
    if (/[^A-Za-z\d+/=\s]/.test(base64)) return undefined
    const placeholder = newName()
    const file = { field, records, placeholder, path: `${path}.${placeholder}` }
    await writeFile(file.path, Buffer.from(base64, 'base64'))
    media.push(file)
    return placeholder
  }

  try {
    return { json: await inTurn(() => readJsonWithMedia(contentOf(path), writeMedium, limits)), media }
  } catch (error) {
    if (error instanceof JsonTooLarge) refuse(`${label}太大！`)
    if (error instanceof UnreadableMedium) refuse(error.message)
    if (error instanceof SyntaxError || (error as { code?: string }).code?.startsWith('Z_')) refuse(`${label}已损坏，无法读取！`)
    throw error
  }
}
