import { clientKinds, common } from '../core/common'
import { toBase64 } from '../core/files/content'
import { Cancelled, safeName, saveFile } from '../core/files/saveFile'
import { ask, askText, notifyError } from '../kit/messages'

/** A lesson file holds lessons with all that belongs to them, as gzipped JSON. */
export const extension = '.vorn'

/** Asks for the name of a lesson file. The desktop shell asks in its own save dialog instead. */
export async function askFileName(name: string, notice = ''): Promise<string | undefined> {
  if (window.saveFileWithDialog) return name + extension
  const typed = (await askText(notice, name, { title: '请输入文件名' }))?.trim().replace(/\.vorn$/, '')
  if (typed) return typed + extension
  if (typed === undefined) return undefined
  notifyError('请输入文件名！')
  return askFileName(name, notice)
}

/** Asks whether to include optional content in the file. Returns undefined if the dialog is closed. */
export async function askToInclude(content: string, question: string): Promise<boolean | undefined> {
  const decision = await ask(question, { yes: `下载${content}`, no: `不下载${content}` })
  return decision === 'closed' ? undefined : decision === 'yes'
}

/** Saves a lesson file on this device. Returns false if the user cancels. */
export async function saveLessonFile(file: Blob, name: string) {
  try {
    await saveFile(file, name, { fileType: '课件文件' })
    return true
  } catch (error) {
    if (!(error instanceof Cancelled)) throw error
    return false
  }
}

/** The Android app accepts a file in chunks of this size. */
const chunkBytes = 3 * 1024 * 1024

/** Passes a lesson file to the Android app, which offers it to other apps. Returns whether that succeeded. */
export async function shareLessonFile(file: Blob, name: string) {
  const id = `file_${Date.now()}`
  try {
    window.AndroidInterface!.startFileWrite(id, safeName(name))
    for (let from = 0; from < file.size; from += chunkBytes) {
      const content = await toBase64(file.slice(from, from + chunkBytes))
      window.AndroidInterface!.writeFileChunk(id, content, from + chunkBytes >= file.size)
    }
    return true
  } catch (error) {
    notifyError(`分享文件失败: ${(error as Error).message}`)
    return false
  }
}

export const isDesktop = common.client === clientKinds.windows || common.client === clientKinds.other

/** The label of the export command on this device. A phone's browser can't export, and has none. */
export const exportLabel = common.client === clientKinds.androidApp ? '分享' : isDesktop ? '下载' : undefined
