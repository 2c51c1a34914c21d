import { common } from '../core/common'
import { toBase64 } from '../core/files/content'
import { Cancelled, safeName, saveFile } from '../core/files/saveFile'
import { ask, askText, notifyError } from '../kit/messages'

/** Lesson files: lessons with all that belongs to them, as gzipped JSON. */
export const extension = '.vorn'

/** Asks what a lesson file is to be called. The desktop shell asks for that itself. */
export async function askFileName(name: string, notice = ''): Promise<string | undefined> {
  if (window.saveFileWithDialog) return name + extension
  const typed = (await askText(notice, name, { title: '请输入文件名' }))?.trim().replace(/\.vorn$/, '')
  if (typed) return typed + extension
  if (typed === undefined) return undefined
  notifyError('请输入文件名！')
  return askFileName(name, notice)
}

/** Asks whether to take along what isn't always wanted. Answers nothing when the question is closed. */
export async function askToInclude(what: string, question: string): Promise<boolean | undefined> {
  const decision = await ask(question, { yes: `下载${what}`, no: `不下载${what}` })
  return decision === 'closed' ? undefined : decision === 'yes'
}

/** Keeps a lesson file where this device keeps files. Answers whether it was wanted after all. */
export async function saveLessonFile(file: Blob, name: string) {
  try {
    await saveFile(file, name, { fileType: '课件文件' })
    return true
  } catch (failure) {
    if (!(failure instanceof Cancelled)) throw failure
    return false
  }
}

/** bytes that the Android app takes at once */
const piece = 3 * 1024 * 1024

/** Hands a lesson file to the Android app, which offers it to other people and programs. Answers whether it took it. */
export async function shareLessonFile(file: Blob, name: string) {
  const id = `file_${Date.now()}`
  try {
    window.AndroidInterface!.startFileWrite(id, safeName(name))
    for (let from = 0; from < file.size; from += piece) {
      const content = await toBase64(file.slice(from, from + piece))
      window.AndroidInterface!.writeFileChunk(id, content, from + piece >= file.size)
    }
    return true
  } catch (failure) {
    notifyError(`分享文件失败: ${(failure as Error).message}`)
    return false
  }
}

/** What taking lessons away is called on this device: the Android app hands files on, a phone's browser offers nothing. */
export const exportLabel = common.client === 1 ? '分享' : common.client >= 4 ? '下载' : undefined
