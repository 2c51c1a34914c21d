import { type Lesson, lessonTypes } from '../../records/lesson'
import { maxLessonFileMegabytes } from '../../records/limits'
import { Refused, withSpinner } from '../core/api/http'
import { downloadLesson, uploadLesson } from '../core/api/lesson'
import { clientKinds, common, isAdministrator } from '../core/common'
import { extensionOf } from '../core/files/content'
import { saveFile } from '../core/files/saveFile'
import { notifyError, notifyFailure, notifyResult, notifySuccess } from '../kit/messages'
import { pickFiles } from '../kit/pickFiles'
import { gzip } from '../core/files/worker'
import { checkCopyProtection } from './copyProtection'
import { askFileName, askToInclude, extension, shareLessonFile } from './exportFile'

function defaultWording(lessons: readonly ExportedLesson[]) {
  const ids = lessons.map(({ ID }) => ID).join()
  return {
    name: `课件文件：${lessons[0]!.Title}${lessons.length > 1 ? ' 等' : ''}（${ids}）`,
    linksQuestion: '请选择是否下载课程中链接的图片用于离线播放？离线文件较大，但播放时不用去服务器下载图片。',
  }
}

type ExportedLesson = Pick<Lesson, 'ID' | 'Title' | 'Type' | 'Protect' | 'Cid'>

interface ExportOptions extends ReturnType<typeof defaultWording> {
  /** Whose learning records are offered; by default they are the user's own. */
  student?: { ID: number }
}

/** Exports lessons as one file, which is saved or, in the Android app, shared. */
export async function downloadLessons(lessons: readonly ExportedLesson[], options: ExportOptions = defaultWording(lessons)) {
  const { student } = options
  const hasLinks = lessons.some(({ Type }) => Type !== lessonTypes.writing)
  const link = hasLinks && (await askToInclude('链接图片', options.linksQuestion))
  if (link === undefined) return
  const hasRecords = lessons.some(({ Type }) => Type === lessonTypes.combined)
  const rst = hasRecords && (await askToInclude('学习记录', '请选择是否同时下载课程的学习记录？'))
  if (rst === undefined || !checkCopyProtection(lessons, '下载')) return
  const name = await askFileName(options.name, '如果文件比较大，下载文件可能需要较长时间。')
  if (!name) return

  const ids = lessons.map(({ ID }) => ID)
  try {
    const file = await withSpinner(downloadLesson(ids, link ? 1 : 0, rst ? 1 : 0, student?.ID).then(gzip))
    if (common.client === clientKinds.androidApp) await shareLessonFile(file, name)
    else await saveFile(file, name, { fileType: '课件文件' })
  } catch (error) {
    if (!(error instanceof Refused)) notifyFailure(`下载失败：${(error as Error).message}`)(error)
  }
}

/** Uploads the lessons of a file into a folder; 0 is the root of the user. Returns whether it succeeded. */
export async function uploadLessons(tid: number): Promise<boolean> {
  const [file] = await pickFiles(extension)
  if (!file) return false
  if (!isAdministrator() && file.size > maxLessonFileMegabytes * 2 ** 20)
    notifyError(`上传文件大小不能超过${maxLessonFileMegabytes}M！`)
  else if (extensionOf(file.name) !== extension) notifyError('上传文件格式错误！')
  else {
    notifySuccess('处理文件较长时间，请耐心等待！')
    return notifyResult(await uploadLesson({ tid, file }), '上传课程')
  }
  return false
}
