import { createReadStream } from 'node:fs'
import { stat, writeFile } from 'node:fs/promises'
import { PassThrough, pipeline } from 'node:stream'
import { createGunzip } from 'node:zlib'
import { Base64Decoder } from '../../records/base64'
import { cutJson, type EmbeddedMedium, type JsonLimits, JsonTooLarge } from '../../records/jsonPieces'
import { JsonJoiner, type MediumPlace, UnreadableMedium } from '../../records/jsonWithMedia'
import { maxFileNodes } from '../../records/limits'
import { refuse } from '../http/endpoint'
import { isUnconvertible } from '../http/limits'
import { limitConcurrency } from '../services/limitConcurrency'
import { newName } from './files'
import { readHeader } from './inspect'

const limits: JsonLimits = {
  mediumLength: 2 ** 33,
  textLength: 80_000_000,
  objectLength: 2 ** 20,
  keyLength: 1000,
  specialStrings: 1_000_000,
  nodes: maxFileNodes,
  media: 20_000,
}
/** A small file may hold much silence or white. Films and photos hardly shrink, and take a third more as text. */
const maxUnpackedBytes = (packed: number) => 2 ** 30 + 2 * packed

/** Every file that is being read holds its records in memory. */
const inTurn = limitConcurrency(2)

/** A medium of an unpacked file. */
export interface EmbeddedFile extends MediumPlace {
  /** the text that replaces its data URL in the record */
  placeholder: string
  /** the temporary file that it was written to */
  path: string
}

async function* decoded(base64: AsyncIterable<Uint8Array>) {
  const decoder = new Base64Decoder()
  for await (const part of base64) yield decoder.decode(part)
}

/** Yields the content of a file, gzipped or not. */
async function* contentOf(path: string) {
  const isGzipped = (await readHeader(path)).startsWith('\x1f\x8b')
  const content = isGzipped ? createGunzip({ chunkSize: 2 ** 16 }) : new PassThrough()
  // An error of the pipeline also ends the loop below.
  pipeline(createReadStream(path), content, () => {})
  const limit = maxUnpackedBytes((await stat(path)).size)
  let bytes = 0
  for await (const chunk of content as AsyncIterable<Buffer>) {
    bytes += chunk.length
    if (bytes > limit) throw new JsonTooLarge()
    yield chunk
  }
}

/**
 * Parses an uploaded file of JSON with embedded media, and writes the media into temporary files beside it. `label` is
 * what refusals call the file, such as 课件文件.
 */
export async function unpack(path: string, label: string): Promise<{ json: unknown; media: EmbeddedFile[] }> {
  const media: EmbeddedFile[] = []
  const pathOf = (placeholder: string) => `${path}.${placeholder}`

  async function store({ base64 }: EmbeddedMedium) {
    const placeholder = newName()
    await writeFile(pathOf(placeholder), decoded(base64))
    return placeholder
  }

  async function read() {
    const joiner = new JsonJoiner((placeholder: string, place) => {
      media.push({ ...place, placeholder, path: pathOf(placeholder) })
      return placeholder
    })
    let json: unknown
    for await (const piece of cutJson(contentOf(path), store, limits)) json = joiner.add(piece)
    return json
  }

  try {
    const json = await inTurn(read)
    // Records of a file may nest as deeply as they like: only their upper levels are read.
    if (isUnconvertible(json, Infinity)) throw new SyntaxError()
    return { json, media }
  } catch (error) {
    if (error instanceof JsonTooLarge) refuse(`${label}太大！`)
    if (error instanceof UnreadableMedium) refuse(error.message)
    if (error instanceof SyntaxError || (error as { code?: string }).code?.startsWith('Z_')) refuse(`${label}已损坏，无法读取！`)
    throw error
  }
}
