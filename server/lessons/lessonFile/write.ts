import { createReadStream, existsSync } from 'node:fs'
import { extname } from 'node:path'
import { Readable } from 'node:stream'
import { lessonTypes } from '../../../records/lesson'
import { itemFiles, lessonFiles } from '../../../records/lessonFile'
import type { ServerContext } from '../../db/context'
import type { Caller } from '../../http/endpoint'
import { mediaPath } from '../../media/files'
import { readLessonTree, type ItemTree, readItemTrees } from '../copies'
import type { Fields } from '../itemTree'

const types: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.svg': 'image/svg+xml',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.vtt': 'text/vtt',
}
const typeOf = (name: string) => types[extname(name)] ?? `image/${extname(name).slice(1)}`

/**
 * Gives every file of a record a content field. It holds the file's name until the record is written, when the file
 * streams into its place. Pictures of other records stay references unless `links` are asked for.
 */
function withContents(record: Fields, files: Record<string, string>, links: boolean) {
  for (const [name, content] of Object.entries(files)) {
    const slot = /^Picfilename(\d?)/.exec(name)?.[1]
    record[content] = slot === undefined || links || !record[`Piclinkid${slot}`] ? record[name] : ''
  }
  return record
}

/** A page or element ready to be written. */
function ready(part: ItemTree, links: boolean): Fields {
  return {
    ...withContents(part, itemFiles, links),
    audios: part.audios!.map((variant) => ({ ...variant, Aufilecontent: variant.Filename })),
    ...(part.itemvs && { itemvs: part.itemvs.map((child) => ready(child, links)) }),
  }
}

// Quotes inside of texts are escaped, so no text of a lesson can pass for a content field.
const contentField = /("\w{1,9}filecontent\w{0,9}":")([^"]+)/

/** Writes a record, from its second character on where other fields went ahead. Its media stream in as data URLs. */
async function* recordText({ folder }: ServerContext, record: Fields, from = 0): AsyncGenerator<string> {
  const pieces = JSON.stringify(record).slice(from).split(contentField)
  for (const [i, piece] of pieces.entries()) {
    if (i % 3 !== 2) yield piece
    else if (existsSync(mediaPath(folder, piece))) {
      yield `data:${typeOf(piece)};base64,`
      // Pieces of whole groups of three bytes, which base64 does not pad.
      const file: AsyncIterable<Buffer> = createReadStream(mediaPath(folder, piece), { highWaterMark: 3 * 2 ** 16 })
      for await (const bytes of file) yield bytes.toString('base64')
    }
  }
}

async function* listText<T>(items: Iterable<T>, text: (item: T) => AsyncIterable<string>): AsyncGenerator<string> {
  let before = '['
  for (const item of items) {
    yield before
    yield* text(item)
    before = ','
  }
  yield before === '[' ? '[]' : ']'
}

async function* lessonText(context: ServerContext, user: Caller, id: number, links: boolean, records: boolean) {
  const { itemvs, results: _, ...lesson } = readLessonTree(context, id)
  const recorded = records && lesson.Type === lessonTypes.combined
  const results = recorded ? context.tables.results.where({ Lessonid: id, Userid: user.ID }) : []
  yield '{"itemvs":'
  yield* listText(itemvs, (page) => recordText(context, ready(page, links)))
  yield ',"results":'
  yield* listText(results, (result) => recordText(context, result))
  yield ','
  yield* recordText(context, withContents(lesson, lessonFiles, links), 1)
}

const streamed = (text: AsyncIterable<string>) => Readable.from(text, { objectMode: false })

/** Pages with their elements, or elements, as lesson files carry them. */
export const partsFile = (context: ServerContext, ids: readonly number[]) =>
  streamed(listText(readItemTrees(context, ids), (part) => recordText(context, ready(part, true))))

/** The content of a lesson file: `links` embeds pictures of other records too, `records` adds what `user` did in the lessons. */
export const lessonsFile = (context: ServerContext, user: Caller, ids: readonly number[], links: boolean, records: boolean) =>
  streamed(listText(ids, (id) => lessonText(context, user, id, links, records)))
