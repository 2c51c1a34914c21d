import { createReadStream, existsSync } from 'node:fs'
import { Readable } from 'node:stream'
import { usedVoiceIDs } from '../../../records/copies'
import { lessonTypes } from '../../../records/lesson'
import { itemFiles, lessonFiles, pictureSlots } from '../../../records/lessonFile'
import { withheldItems } from '../../access/lessons'
import type { ServerContext } from '../../db/context'
import { type Caller, refuse } from '../../http/endpoint'
import { currentSender, type Sender } from '../../http/turns'
import { text } from '../../http/values'
import { mediaPath } from '../../media/files'
import { mimeTypeOf } from '../../media/mimeTypes'
import { filesIn, readLessonTree, type ItemTree, readTrees } from '../copies'
import type { Fields } from '../itemTree'
import { pageIDs } from '../order'
import { linkAmong } from '../pageLinks'
import { textsOf } from '../resultTexts'
import { arePresent } from '../unfinished'

interface EmbeddingOptions {
  /** whether pictures that link to another record are embedded too */
  embedLinked: boolean
  /** the slots whose pictures are embedded already, by file name; with it no picture is embedded twice, except linked ones */
  embedded?: Map<unknown, { id: unknown; preview: unknown }>
}

interface DownloadOptions extends EmbeddingOptions {
  /** the user whose results in the lessons are included, 0 for none */
  resultsOf: number
}

/**
 * Adds a content field for every file of a record. The field holds the file's name until `recordJson` streams the file in
 * its place. It is empty for a picture that is embedded elsewhere or not at all; see `SharedPictures`.
 */
function withContents(record: Fields, files: Record<string, string>, { embedLinked, embedded }: EmbeddingOptions) {
  for (const [nameField, contentField] of Object.entries(files)) {
    const slot = /^Picfilename(\d*)/.exec(nameField)?.[1]
    const isLinked = slot !== undefined && record[`Piclinkid${slot}`]
    record[contentField] = isLinked && !embedLinked ? '' : record[nameField]
  }
  for (const { id, link, content, preview } of pictureSlots) {
    const name = record[content]
    if (!embedded || !name || record[link]) continue
    const holder = embedded.get(name)
    if (holder) {
      record[content] = ''
      if (record[preview] === holder.preview) record[preview] = ''
      record[link] = -Number(holder.id)
    } else embedded.set(name, { id: record[id], preview: record[preview] })
  }
  return record
}

/** Adds the content fields to an item, its voice variants and its children. */
function itemWithContents(tree: ItemTree, options: EmbeddingOptions): Fields {
  return {
    ...withContents(tree, itemFiles, options),
    audios: tree.audios!.map((variant) => ({ ...variant, Aufilecontent: variant.Filename })),
    ...(tree.itemvs && { itemvs: tree.itemvs.map((child) => itemWithContents(child, options)) }),
  }
}

// Quotes inside of texts are escaped, so no text of a lesson can be mistaken for a content field.
const contentField = /("\w{1,9}filecontent\w{0,9}":")([^"]+)/

/** Yields a record's JSON with its media as data URLs. An `offset` of 1 skips the brace, to continue an object already begun. */
async function* recordJson({ folder }: ServerContext, record: Fields, offset = 0): AsyncGenerator<string> {
  const pieces = JSON.stringify(record).slice(offset).split(contentField)
  for (const [i, piece] of pieces.entries()) {
    // Splitting gives triples: other JSON, a content field's key, and the file name that is its value.
    if (i % 3 !== 2) yield piece
    else if (existsSync(mediaPath(folder, piece))) {
      yield `data:${mimeTypeOf(piece)};base64,`
      // The chunk size is a multiple of three bytes, so that base64 adds no padding between chunks.
      const file: AsyncIterable<Buffer> = createReadStream(mediaPath(folder, piece), { highWaterMark: 3 * 2 ** 16 })
      for await (const bytes of file) yield bytes.toString('base64')
    }
  }
}

/** Each item is read when it is the sender's turn: a stream alone would let nobody else be served while the client keeps up. */
async function* listJson<T>(
  { turns }: Sender,
  items: Iterable<T>,
  toJson: (item: T) => AsyncIterable<string>,
): AsyncGenerator<string> {
  const iterator = items[Symbol.iterator]()
  let separator = '['
  try {
    for (;;) {
      const { value, done } = await turns.take(() => iterator.next())
      if (done) break
      yield separator
      yield* toJson(value)
      separator = ','
    }
  } finally {
    // Whoever leaves during his download doesn't end the list, which may hold files.
    iterator.return?.()
  }
  yield separator === '[' ? '[]' : ']'
}

async function* resultJson(context: ServerContext, id: number) {
  const { Filename: _, Shownfile: _shown, ...result } = context.tables.results.get(id) ?? context.tables.results.blank
  yield JSON.stringify({ ...result, ...(await textsOf(context, id)) })
}

async function* lessonJson(
  context: ServerContext,
  sender: Sender,
  user: Caller,
  id: number,
  { embedLinked, resultsOf }: DownloadOptions,
) {
  const options = { embedLinked, embedded: new Map() }
  const { itemvs, results: _, ...lesson } = readLessonTree(context, id)
  const includeResults = resultsOf && lesson.Type === lessonTypes.combined
  const results = includeResults ? context.tables.results.ids({ Lessonid: id, Userid: resultsOf }) : []
  const release = context.store.holdFiles(filesIn(lesson, lessonFiles))
  try {
    yield '{"itemvs":'
    yield* listJson(sender, visiblePages(context, user, id, itemvs), (page) =>
      recordJson(context, itemWithContents(page, options)),
    )
    // Half a lesson is worse than a download that breaks off.
    if (!arePresent(context, [id])) refuse('课程不存在！')
    yield ',"results":'
    yield* listJson(sender, results, (result) => resultJson(context, result))
    yield ','
    yield* recordJson(context, withContents(lesson, lessonFiles, options), 1)
  } finally {
    release()
  }
}

/** Leaves out the pages that were withheld from the caller, and links to them. */
function* visiblePages(context: ServerContext, user: Caller, lesson: number, pages: Iterable<ItemTree>) {
  const withheld = withheldItems(context, user)
  const all = pageIDs(context, lesson)
  const visible = all.filter((id) => !withheld.includes(id))
  for (const page of pages) {
    if (withheld.includes(page.ID)) continue
    if (visible.length < all.length)
      for (const element of page.itemvs!) element.Link = linkAmong(text(element.Link), all, visible)
    yield page
  }
}

const toStream = (json: AsyncIterable<string>) => Readable.from(json, { objectMode: false })

/** Streams a list of records without children. `files` maps their fields with file names to the content fields. */
export const streamRecords = (context: ServerContext, records: Fields[], files: Record<string, string>, embedLinked: boolean) =>
  toStream(listJson(currentSender(), records, (record) => recordJson(context, withContents(record, files, { embedLinked }))))

/** Streams the JSON of an item file: pages with their elements, or elements alone, each with the voice versions that it uses. */
export function streamItems(context: ServerContext, ids: readonly number[]) {
  const voicesOf = (tree: ItemTree) => context.tables.lessonaudios.where({ ID: [...usedVoiceIDs([tree])] })
  const toJson = (tree: ItemTree) =>
    recordJson(context, {
      ...itemWithContents(tree, { embedLinked: true }),
      lessonaudios: voicesOf(tree),
    })
  return toStream(listJson(currentSender(), readTrees(context, ids), toJson))
}

/** Streams the JSON of a lesson file. */
export function streamLessons(context: ServerContext, user: Caller, ids: readonly number[], options: DownloadOptions) {
  const sender = currentSender()
  return toStream(listJson(sender, ids, (id) => lessonJson(context, sender, user, id, options)))
}
