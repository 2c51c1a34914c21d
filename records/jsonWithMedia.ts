import { contentMarker, type JsonPiece } from './jsonPieces'
import { withSafeIDs } from './safeIDs'

/*
 * Lesson files and scene files are JSON with embedded media: every field whose name contains "filecontent" holds a data
 * URL, or nothing. Browser and server both read them as a stream: `cutJson` cuts it into pieces, which are joined here.
 */

type Fields = Record<string, unknown>

/** Where a medium is embedded. */
export interface MediumPlace {
  /** the content field */
  field: string
  /** the records around the field, the outermost first; the list is complete only when the whole file has been read */
  records: Fields[]
}

/** The error for a content field that holds no readable medium. Its message tells the user which one. */
export class UnreadableMedium extends Error {}

const slotLabels: Record<string, string> = { Pic: '图片或视频', Au: '声音', Vt: '字幕' }
const maxTitleLength = 20

/** Returns the words by which a user finds a medium: “春天 › 第一页 › 小草”的声音. */
export function describeMedium({ field, records }: MediumPlace) {
  const titles = records.flatMap(({ Title }) => (Title && typeof Title === 'string' ? Title.slice(0, maxTitleLength) : []))
  return `“${titles.join(' › ')}”的${slotLabels[field.split(contentMarker)[0]!] ?? '文件'}`
}

/** A place lists at most this many records. A variant of an element's sound has four. */
const maxNesting = 5

/** A parsed object, with the places of the media in and below it. */
type Parsed = { record: Fields; places: MediumPlace[] }

/** Puts nested objects in place of their indexes, in a record's fields and lists. */
function insertNested(record: object, nested: readonly Parsed[]) {
  const holders = [record as Fields]
  for (const holder of holders)
    for (const key of Array.isArray(holder) ? holder.keys() : Object.keys(holder)) {
      const value = holder[key]
      if (Array.isArray(value)) holders.push(value as never)
      else if (value && typeof value === 'object') holder[key] = nested[(value as { index: number }).index]!.record
    }
}

/** Joins the pieces of `cutJson`. A content field without a medium becomes ''. */
export class JsonJoiner<Stored> {
  /** the objects that wait for their parent, by their depth */
  private readonly waiting: Parsed[][] = []
  /** the first content field that holds something other than a readable medium */
  private unreadable?: MediumPlace

  /** `embed` returns what a record holds in place of a stored medium. */
  constructor(private readonly embed: (stored: Stored, place: MediumPlace) => string) {}

  /**
   * Returns the value of the next piece, which for the last is the whole JSON. Throws a SyntaxError, or at the last piece
   * `UnreadableMedium`, because a record's title may follow its media.
   */
  add({ text, depth, contents }: JsonPiece<Stored>): unknown {
    const record = JSON.parse(withSafeIDs(text))
    const [nested = []] = this.waiting.splice(depth + 1)
    if (depth < 0) {
      if (this.unreadable) throw new UnreadableMedium(`${describeMedium(this.unreadable)}无法读取！`)
      const top = [record]
      insertNested(top, nested)
      return top[0]
    }
    if (nested.length) insertNested(record, nested)
    const places = nested.flatMap((object) => object.places).filter(({ records }) => records.length < maxNesting)
    for (const [field, stored] of contents) {
      record[field] ??= ''
      if (record[field] === '' || this.unreadable) continue
      const place = { field, records: [] }
      places.push(place)
      if (stored === undefined) this.unreadable = place
      else record[field] = this.embed(stored, place)
    }
    for (const { records } of places) records.unshift(record)
    ;(this.waiting[depth] ??= []).push({ record, places })
    return record
  }
}
