import { clamp } from '../../records/clamp'
import { pictureUses } from '../../records/item'
import { type PageRange, settleRanges } from '../../records/pageRange'
import { lessonTypes } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoint, type Endpoints, refuse } from '../http/endpoint'
import { type Keys, number, text } from '../http/values'
import { renumberLesson } from './order'
import { newBackground, newItem, newLesson } from './itemTree'
import { checkFilesInFolder, mayChangeLessons } from '../access/lessons'
import { countPdfPages, renderPdfPages, presentationToPdf } from '../services/documents'
import { inWorkFolder } from '../services/workFolder'
import { smallIDs } from '../db/smallIDs'
import type { StoredFile } from '../media/files'
import { setPictureFile, storeFiles } from '../media/records'
import { storeUploads, titleOfUpload } from '../media/uploads'

/** Limits and default of the resolution at which documents are rendered, in dots per inch. */
const resolution = { min: 100, max: 300, default: 200 }

type Format = 'pdf' | 'presentation'

/** A request for new pages: they go into the lesson `lid`, after the pages whose `Seq` is at most `seq`. */
type PagesCall = Call<Keys<'lid' | 'seq' | 'forwhat' | 'dpi' | 'pagefrom' | 'pageto'>>

/** A request for new lessons in the folder `classify`: `lessons` holds their titles and page ranges as JSON. */
type LessonsCall = Call<Keys<'classify' | 'seq' | 'forwhat' | 'dpi' | 'lessons'>>

/** A page of a document, rendered and stored as a picture. */
interface PageImage {
  range: PageRange
  page: number
  file: StoredFile
}

/** Each function returns the ID for the next new record; 0 lets the database choose. */
interface Numbering {
  lesson(): number
  item(): number
}

/** Endpoints that create pages and lessons from pictures, PDF files and presentations. */
export function documentImportEndpoints(context: ServerContext): Endpoints {
  const { tables } = context
  const defaultNumbering: Numbering = { lesson: () => 0, item: () => 0 }
  const smallNumbering: Numbering = { lesson: smallIDs(context.store, 'lesson'), item: smallIDs(context.store, 'item') }

  /** Creates a page that shows a picture or video and has its aspect ratio. */
  function addPage(
    { user, body }: Call<Keys<'forwhat'>>,
    fields: { Lid: number; Title: string; Seq: number },
    file: StoredFile,
    { item }: Numbering,
  ) {
    const Bgheight = Math.round((file.Height / file.Width) * 100)
    const page = newItem(context, user, { ...fields, ID: item(), Bgheight })
    const holder =
      Number(body.forwhat) === pictureUses.background
        ? page
        : newBackground(context, user, { ID: page, Lid: fields.Lid, Bgheight }, item())
    setPictureFile(context, [tables.items.get(holder)!.Picid], file)
  }

  /** Returns a fractional `Seq` that sorts new pages between two existing ones until the lesson is renumbered. */
  const insertionSeq = ({ body }: PagesCall) => number(body.seq) + 0.5

  /**
   * Returns the ID of the request's lesson, or refuses. Handlers call it before the slow work and again after it, because
   * the lesson may have been deleted in between.
   */
  function editableLesson({ user, body }: PagesCall) {
    const lesson = tables.lessons.get(number(body.lid)) ?? refuse('课程不存在！')
    return mayChangeLessons(context, user, [lesson.ID]) ? lesson.ID : refuse('没有权限修改该课程！')
  }

  function importPictures(call: PagesCall) {
    editableLesson(call)
    return storeUploads(context, call, [mediaKinds.picture, mediaKinds.video], (stored) => {
      const Lid = editableLesson(call)
      for (const [index, file] of stored.entries())
        addPage(call, { Lid, Title: titleOfUpload(call.files[index]!), Seq: insertionSeq(call) }, file, defaultNumbering)
      renumberLesson(context, Lid)
      return done()
    })
  }

  /** Renders page ranges of the uploaded document, stores the pictures, and passes them to `save` in one transaction. */
  function renderDocument(
    { files, body }: Call<Keys<'dpi'>>,
    format: Format,
    asked: readonly PageRange[],
    save: (images: PageImage[]) => void,
  ) {
    const [file = refuse('未获取到文件！')] = files
    const isValid = ({ Pagefrom, Pageto }: PageRange) => Pagefrom >= 1 && (Pageto === 0 || Pageto >= Pagefrom)
    if (!asked.every(isValid)) refuse('页码错误！', 'Pagefrom')
    const dpi = clamp(Number(body.dpi) || resolution.default, resolution.min, resolution.max)
    return inWorkFolder(context.folder, async (workFolder) => {
      const pdf = format === 'pdf' ? file.path : await presentationToPdf(file.path, workFolder)
      const rendered: { range: PageRange; page: number; picture: string }[] = []
      const { ranges, leftOut } = settleRanges(asked, await countPdfPages(pdf))
      for (const range of ranges) {
        const pictures = await renderPdfPages(pdf, workFolder, range.Pagefrom, range.Pageto, dpi)
        rendered.push(...pictures.map((picture, index) => ({ range, page: range.Pagefrom + index, picture })))
      }
      if (!rendered.length) refuse('文件中没有这些页！', 'Pagefrom')
      const pictures = rendered.map(({ picture }) => picture)
      return storeFiles(context, pictures, [mediaKinds.picture], (stored) => {
        save(stored.map((file, index) => ({ ...rendered[index]!, file })))
        return done(`共${rendered.length}页。${leftOut}`)
      })
    })
  }

  /** Adds one range of a document to a lesson as pages. */
  function importPages(call: PagesCall, format: Format, numbering: Numbering) {
    const { pagefrom, pageto } = call.body
    editableLesson(call)
    return renderDocument(call, format, [{ Pagefrom: Number(pagefrom), Pageto: Number(pageto) }], (images) => {
      const Lid = editableLesson(call)
      for (const { page, file } of images)
        addPage(call, { Lid, Title: `${titleOfUpload(call.files[0]!)}_${page}`, Seq: insertionSeq(call) }, file, numbering)
      renumberLesson(context, Lid)
    })
  }

  /** Creates one lesson for every titled range of a document. */
  function importLessons(call: LessonsCall, format: Format, numbering: Numbering) {
    const { user, body } = call
    const Classify = number(body.classify)
    // Lessons are not renumbered, so the new ones go halfway into the gap of 10 after the lesson that they follow.
    const Seq = Number(body.seq) ? Number(body.seq) + 5 : 0
    checkFilesInFolder(context, user, Classify)
    return renderDocument(call, format, parseRanges(body.lessons), (images) => {
      // The folder may have been deleted meanwhile.
      checkFilesInFolder(context, user, Classify)
      const lessons = new Map<PageRange, number>()
      for (const { range, page, file } of images) {
        const fields = { Title: range.Title, Classify, Seq, Type: lessonTypes.combined }
        const Lid = lessons.get(range) ?? newLesson(context, user, { ...fields, ID: numbering.lesson() })
        lessons.set(range, Lid)
        addPage(call, { Lid, Title: String(page), Seq: 10 * page }, file, numbering)
      }
    })
  }

  const endpoint = <C extends Call>(
    run: (call: C, format: Format, numbering: Numbering) => unknown,
    format: Format,
    numbering: Numbering,
  ): Endpoint => ({ roles: authors, handler: (call: C) => run(call, format, numbering) })

  return {
    'item/uploadpictures': { roles: authors, handler: importPictures },
    'item/uploadpdf': endpoint(importPages, 'pdf', defaultNumbering),
    'item/uploadpdf1': endpoint(importPages, 'pdf', smallNumbering),
    'item/uploadppt': endpoint(importPages, 'presentation', defaultNumbering),
    'item/uploadppt1': endpoint(importPages, 'presentation', smallNumbering),
    'lesson/uploadpdf': endpoint(importLessons, 'pdf', defaultNumbering),
    'lesson/uploadpdf1': endpoint(importLessons, 'pdf', smallNumbering),
    'lesson/uploadppt': endpoint(importLessons, 'presentation', defaultNumbering),
    'lesson/uploadppt1': endpoint(importLessons, 'presentation', smallNumbering),
  }
}

/** Parses the titled page ranges that a form sends as JSON. */
function parseRanges(json: unknown): PageRange[] {
  let rows: unknown
  try {
    rows = JSON.parse(String(json))
  } catch {
    return refuse('请求格式错误！')
  }
  return Array.isArray(rows) && rows.length
    ? rows.map((row: Keys<keyof PageRange> | null) => ({
        Title: text(row?.Title),
        Pagefrom: Number(row?.Pagefrom),
        Pageto: Number(row?.Pageto),
      }))
    : refuse('请输入课程名称及页码！')
}
