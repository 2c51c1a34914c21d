import { lessonTypes } from '../../records/lesson'
import type { House } from '../app'
import { type Asker, authors, type Call, done, type Endpoint, type Endpoints, refuse } from '../endpoint'
import { numberAnew } from '../lessons/order'
import { newItem, newLesson } from '../lessons/parts'
import { checkFolder, lessonsOf, mayChange } from '../lessons/rights'
import { drawPages, presentationToPdf } from '../services/documents'
import { inWorkFolder, type StoredFile, storeFiles } from './files'
import { kinds } from './kinds'
import { showFile } from './records'
import { storeSubtitles } from './subtitles'
import { newPicture, pathsOf, titleOf } from './uploads'

/** Pages made from one document. */
const mostPages = 300

/** What a page is made of, and its title. */
type Sheet = StoredFile & { Title: string }
/** Where the picture goes: behind the page, or onto it as an element. */
const asBackground = 1

/** Endpoints that make pages and lessons from files, and bring subtitles to videos. */
export function importEndpoints(house: House): Endpoints {
  const { store, tables } = house

  /** Makes a page of every picture or video, as high as it is. */
  function addPages(user: Asker, Lid: number, sheets: readonly Sheet[], seqOf: (index: number) => number, forwhat: number) {
    for (const [index, { Title, ...file }] of sheets.entries()) {
      const Bgheight = Math.round((file.Height / file.Width) * 100)
      const page = newItem(house, user, { Lid, Pid: 0, Title, Seq: seqOf(index), Bgheight })
      const box = { Left0: 0, Top0: 0, Width0: 100, Height0: Bgheight, Left1: 0, Top1: 0, Width1: 100, Height1: Bgheight }
      const holder =
        forwhat === asBackground
          ? page
          : newItem(house, user, { Lid, Pid: page, Title: '背景图片', Seq: 10, Static: 1, Txtpic: 1, Correct: 0, ...box })
      showFile(house, [tables.items.get(holder)!.Picid], file)
    }
  }

  /** Puts new pages behind those that have the `seq` given or a smaller one. */
  function insertPages(user: Asker, { lid, seq, forwhat }: Call['body'], sheets: readonly Sheet[]) {
    store.whole(() => {
      addPages(user, Number(lid), sheets, () => Number(seq) || 0, Number(forwhat))
      numberAnew(house, Number(lid))
    })
  }
  const checkLesson = ({ user, body }: Call) => {
    const lesson = Number(body.lid)
    if (!tables.lessons.get(lesson) || !mayChange(house, user, [lesson])) refuse('没有权限修改该课程！')
  }

  async function uploadPictures(call: Call) {
    checkLesson(call)
    const stored = await storeFiles(house, pathsOf(call), [kinds.picture, kinds.video])
    const sheets = stored.map((file, index) => ({ ...file, Title: titleOf(call.files[index]!) }))
    insertPages(call.user, call.body, sheets)
    return done()
  }

  /** Draws ranges of a document's pages and takes the pictures in. */
  function read({ files, body }: Call, isPdf: boolean, ranges: readonly { from: number; to: number }[], titleOf: (page: number) => string) {
    const [file] = files
    if (!file) return refuse('未获取到文件！')
    if (ranges.some(({ from, to }) => !(from >= 1 && to >= from))) refuse('页码错误！')
    if (ranges.reduce((sum, { from, to }) => sum + to - from + 1, 0) > mostPages) refuse(`一次最多导入${mostPages}页！`)
    const dpi = Math.min(300, Math.max(100, Number(body.dpi) || 200))
    return inWorkFolder(house.folder, async (work) => {
    })
  }
}
