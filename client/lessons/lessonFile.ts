import { type Lesson, lessonTypes } from '../../records/lesson'
import { downloadLesson, uploadLesson } from '../core/api/lesson'
import { common } from '../core/common'
import { extensionOf, toDataUrl } from '../core/files'
import { Cancelled, saveFile } from '../core/saveFile'
import { ask, askText, fail, succeed, tell } from '../kit/messages'
import { pickFiles } from '../kit/pickFiles'
import { gzip } from './gzip'
import { mayTake } from './protected'

/** Lesson files: lessons with all that belongs to them, as gzipped JSON. */
const extension = '.vorn'

/** Pieces for the Android app, in bytes: a multiple of 3, so that their base64 texts also join to one. */
const piece = 3 * 1024 * 1024

async function share(file: Blob, name: string) {
  const id = `file_${Date.now()}`
  try {
    window.AndroidInterface!.startFileWrite(id, name)
    for (let from = 0; from < file.size; from += piece) {
      const url = await toDataUrl(file.slice(from, from + piece))
      window.AndroidInterface!.writeFileChunk(id, url.slice(url.indexOf(',') + 1), from + piece >= file.size)
    }
  } catch (failure) {
    fail(`分享文件失败: ${(failure as Error).message}`)
  }
}

function fileNameOf(lessons: readonly Taken[]) {
  const ids = lessons.map(({ ID }) => ID).join()
  return `课件文件：${lessons[0]!.Title}${lessons.length > 1 ? ' 等' : ''}（${ids}）`
}

/** The desktop shell asks for the name itself. */
async function askName(name: string): Promise<string | undefined> {
  if (window.saveFileWithDialog) return name
  const notice = '如果文件比较大，下载文件可能需要较长时间。'
  const typed = (await askText(notice, name, { title: '请输入文件名' }))?.trim()
  if (typed !== '') return typed
  fail('请输入文件名！')
  return askName(name)
}

/** Answers 1 or 0, and nothing when the question is closed. What isn't there need not be asked about. */
async function wanted(there: boolean, what: string, question: string): Promise<0 | 1 | undefined> {
  const decision = there ? await ask(question, { yes: `下载${what}`, no: `不下载${what}` }) : 'no'
  return decision === 'closed' ? undefined : decision === 'yes' ? 1 : 0
}

/** What taking lessons away is called on this device: the Android app hands files on, a phone's browser offers nothing. */
export const takingAway = common.client === 1 ? '分享' : common.client >= 4 ? '下载' : undefined

type Taken = Pick<Lesson, 'ID' | 'Title' | 'Type' | 'Protect' | 'Cid'>

/** Takes lessons away as one file. */
export async function downloadLessons(lessons: readonly Taken[]) {
  if (!mayTake(lessons, '下载')) return
  const link = await wanted(
    lessons.some(({ Type }) => Type !== lessonTypes.writing),
    '链接图片',
    '请选择是否下载课程中链接的图片用于离线播放？离线文件较大，但播放时不用去服务器下载图片。',
  )
  if (link === undefined) return
  const records = lessons.some(({ Type }) => Type === lessonTypes.combined)
  const rst = await wanted(records, '学习记录', '请选择是否同时下载课程的学习记录？')
  if (rst === undefined) return
  const typed = await askName(fileNameOf(lessons))
  if (!typed) return

  const name = typed.endsWith(extension) ? typed : typed + extension
  const ids = lessons.map(({ ID }) => ID)
  const text = await downloadLesson(ids, link, rst)
  const file = await gzip(text).catch(({ message }: Error) => fail(`下载失败：${message}`))
  if (!file) return
  if (common.client === 1) return share(file, name)
  try {
    await saveFile(file, name, { fileType: '课件文件' })
  } catch (failure) {
    if (!(failure instanceof Cancelled)) throw failure
  }
}

/** Brings the lessons of a file into a folder, 0 the user's own root; answers whether that was done. */
export async function uploadLessons(tid: number): Promise<boolean> {
  const [file] = await pickFiles(extension)
  if (!file) return false
  const most = 10 * common.maxfilesize
  if (common.role !== 1 && file.size > most * 1024 * 1024) fail(`上传文件大小不能超过${most}M！`)
  else if (extensionOf(file.name) !== extension) fail('上传文件格式错误！')
  else {
    succeed('处理文件较长时间，请耐心等待！')
    return tell(await uploadLesson({ tid, file }), '上传课程')
  }
  return false
}
