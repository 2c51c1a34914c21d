import { clientKinds, common } from '../core/common'
import { Cancelled, saveFile, shareFile } from '../core/files/saveFile'
import { ask, askText, notifyError, notifyFailure } from '../kit/messages'

/** A lesson file holds lessons with all that belongs to them, as gzipped JSON. */
export const extension = '.vorn'

/** Asks for the name of a lesson file. The desktop shell asks in its own save dialog instead. */
export async function askFileName(name: string, notice = '', refusal = '请输入文件名！'): Promise<string | undefined> {
  if (window.electronAPI?.saveFileWithDialog) return name + extension
  const typed = (await askText(notice, name, { title: '请输入文件名' }))?.trim().replace(/\.vorn$/, '')
  if (typed) return typed + extension
  if (typed === undefined) return undefined
  notifyError(refusal)
  return askFileName(name, notice, refusal)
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

/** Offers a lesson file to other apps. Returns whether that succeeded. */
export async function shareLessonFile(file: Blob, name: string) {
  try {
    await shareFile(file, name)
    return true
  } catch (error) {
    notifyFailure(`分享文件失败: ${(error as Error).message}`)(error)
    return false
  }
}

export const isDesktop = common.client === clientKinds.windows || common.client === clientKinds.other

/** The label of the export command on this device. A phone's browser can't export, and has none. */
export const exportLabel = common.client === clientKinds.androidApp ? '分享' : isDesktop ? '下载' : undefined
