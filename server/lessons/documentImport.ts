import { maxPages } from '../../records/item'
import { lessonTypes } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoint, type Endpoints, refuse } from '../http/endpoint'
import { inWorkFolder } from '../services/workFolder'
import { renumberLesson } from './order'
import { newBackground, newItem, newLesson } from './itemTree'
import { checkFolder, mayChange } from '../access/lessons'
import { drawPages, presentationToPdf } from '../services/documents'
import { smallIDs } from '../db/smallIDs'
import { type StoredFile } from '../media/files'
import { setPictureFile, storeFiles } from '../media/records'
import { uploadedPaths, titleOfUpload } from '../media/uploads'

/** `forwhat`: the picture goes behind the page, not onto it as an element. */
const asBackground = 1

interface Range {
  Title?: string
  Pagefrom: number
  Pageto: number
}

/** A page of a document, as it was taken in. */
interface Sheet {
  range: Range
  page: number
  file: StoredFile
}

/** Give the ID of the next record, 0 for the store's own next number. */
interface Numbering {
  lesson(): number
  item(): number
}

/** Pages and lessons made from pictures and documents. */
export function importEndpoints(context: ServerContext): Endpoints {
  const { tables } = context
  const large: Numbering = { lesson: () => 0, item: () => 0 }
  const small: Numbering = { lesson: smallIDs(context.store, 'lesson'), item: smallIDs(context.store, 'item') }

  /** Makes a page, as high as the picture or video that it shows. */
  function addPage(
    { user, body }: Call,
    fields: { Lid: number; Title: string; Seq: number },
    file: StoredFile,
    { item }: Numbering,
  ) {
    const Bgheight = Math.round((file.Height / file.Width) * 100)
    const page = newItem(context, user, { ...fields, ID: item(), Bgheight })
    const holder =
      Number(body.forwhat) === asBackground ? page : newBackground(context, user, { ID: page, Lid: fields.Lid, Bgheight }, item())
    setPictureFile(context, [tables.items.get(holder)!.Picid], file)
  }

  /** A place between two pages, until they are numbered anew. */
  const behind = ({ body }: Call) => (Number(body.seq) || 0) + 0.5

  /**
   * The lesson that new pages are for: they go behind those that have the `seq` of the request or a smaller one. It is asked
   * for again once the files are ready: it may be gone by then.
   */
  function lessonOf({ user, body }: Call) {
    const lesson = tables.lessons.get(Number(body.lid)) ?? refuse('课程不存在！')
    return mayChange(context, user, [lesson.ID]) ? lesson.ID : refuse('没有权限修改该课程！')
  }

  function fromPictures(call: Call) {
    lessonOf(call)
    return storeFiles(context, uploadedPaths(call), [mediaKinds.picture, mediaKinds.video], (stored) => {
      const Lid = lessonOf(call)
      for (const [index, file] of stored.entries())
        addPage(call, { Lid, Title: titleOfUpload(call.files[index]!), Seq: behind(call) }, file, large)
      renumberLesson(context, Lid)
      return done()
    })
  }

  /** Draws ranges of a document's pages and takes the pictures in; `use` makes something of them. */
  function draw({ files, body }: Call, isPdf: boolean, ranges: readonly Range[], use: (sheets: Sheet[]) => void) {
    const [file = refuse('未获取到文件！')] = files
    if (!ranges.every(({ Pagefrom, Pageto }) => Pagefrom >= 1 && Pageto >= Pagefrom)) refuse('页码错误！')
    if (ranges.reduce((sum, { Pagefrom, Pageto }) => sum + Pageto - Pagefrom + 1, 0) > maxPages)
      refuse(`一次最多导入${maxPages}页！`)
    const dpi = Math.min(300, Math.max(100, Number(body.dpi) || 200))
    return inWorkFolder(context.folder, async (work) => {
      const pdf = isPdf ? file.path : await presentationToPdf(file.path, work)
      const drawn: { range: Range; page: number; picture: string }[] = []
      for (const range of ranges) {
        const pictures = await drawPages(pdf, work, range.Pagefrom, range.Pageto, dpi)
        drawn.push(...pictures.map((picture, index) => ({ range, page: range.Pagefrom + index, picture })))
      }
      if (!drawn.length) refuse('文件中没有这些页！')
      const pictures = drawn.map(({ picture }) => picture)
      await storeFiles(context, pictures, [mediaKinds.picture], (stored) =>
        use(stored.map((file, index) => ({ ...drawn[index]!, file }))),
      )
      return done(`共${drawn.length}页。`)
    })
  }

  const toPages = (isPdf: boolean) => (numbering: Numbering) => (call: Call) => {
    const { pagefrom, pageto } = call.body
    lessonOf(call)
    return draw(call, isPdf, [{ Pagefrom: Number(pagefrom), Pageto: Number(pageto) }], (sheets) => {
      const Lid = lessonOf(call)
      for (const { page, file } of sheets)
        addPage(call, { Lid, Title: `${titleOfUpload(call.files[0]!)}_${page}`, Seq: behind(call) }, file, numbering)
      renumberLesson(context, Lid)
    })
  }

  /** One lesson for every titled range. */
  const toLessons = (isPdf: boolean) => (numbering: Numbering) => (call: Call) => {
    const { user, body } = call
    const Classify = Number(body.classify)
    // Lessons are not numbered anew: there is room behind the one that these follow.
    const Seq = Number(body.seq) ? Number(body.seq) + 5 : 0
    checkFolder(context, user, Classify)
    return draw(call, isPdf, rangesOf(body.lessons), (sheets) => {
      const lessons = new Map<Range, number>()
      for (const { range, page, file } of sheets) {
        const fields = { Title: range.Title, Classify, Seq, Type: lessonTypes.combined }
        const Lid = lessons.get(range) ?? newLesson(context, user, { ...fields, ID: numbering.lesson() })
        lessons.set(range, Lid)
        addPage(call, { Lid, Title: String(page), Seq: 10 * page }, file, numbering)
      }
    })
  }

  /** Under a name that ends in 1, the new records get small IDs. */
  const both = (name: string, handler: (numbering: Numbering) => Endpoint['handler']): Endpoints => ({
    [name]: { roles: authors, handler: handler(large) },
    [`${name}1`]: { roles: authors, handler: handler(small) },
  })

  return {
    'item/uploadpictures': { roles: authors, handler: fromPictures },
    ...both('item/uploadpdf', toPages(true)),
    ...both('item/uploadppt', toPages(false)),
    ...both('lesson/uploadpdf', toLessons(true)),
    ...both('lesson/uploadppt', toLessons(false)),
  }
}

/** The titled ranges that a form brings as JSON. */
function rangesOf(text: unknown): Range[] {
  let rows: unknown
  try {
    rows = JSON.parse(String(text))
  } catch {
    return refuse('请求格式错误！')
  }
  return Array.isArray(rows) && rows.length
    ? rows.map((row) => ({ Title: String(row?.Title ?? ''), Pagefrom: Number(row?.Pagefrom), Pageto: Number(row?.Pageto) }))
    : refuse('请输入课程名称及页码！')
}
