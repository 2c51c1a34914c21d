import { type Content, getMimeType, toBase64, toBlob } from './content'
import { report } from '../report'

interface Options {
  /** what is saved, as messages call it */
  fileType?: string
  /** replaces the success message */
  overrideMessage?: string
}

/** The save dialog was closed. Nothing went wrong, so nothing is shown. */
export class Cancelled extends Error {}

/** Returns a file name without path separators, control characters or leading dots. */
export const safeName = (name: string) => name.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/^\.+/, '')

/** Hands a file to the browser's own download. */
export function download(blob: Blob, name: string) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(blob)
  link.download = name
  link.click()
  // The browser has opened the blob by then, however large it is.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/**
 * Saves through the desktop shell, the Android app or a browser download. Returns the success message, and the path if
 * known.
 */
async function save(blob: Blob, name: string): Promise<{ message: string; path?: string }> {
  if (window.saveFileWithDialog) {
    const path = await window.saveFileWithDialog(name, new Uint8Array(await blob.arrayBuffer()))
    if (!path) throw new Cancelled('用户取消了保存')
    return { message: `已保存至: ${path}`, path }
  }
  if (window.AndroidBridge?.saveFileFromBlob) {
    window.AndroidBridge.saveFileFromBlob(await toBase64(blob), name)
    return { message: '已保存到下载目录' }
  }
  download(blob, name)
  return { message: '下载成功！' }
}

/** Saves a file for the user and shows the outcome. Failures are rethrown. Returns the path where the device reports one. */
export async function saveFile(content: Content, name: string, { fileType = '文件', overrideMessage }: Options = {}) {
  const fileName = safeName(name.trim())
  if (!fileName) throw new Error('文件名不能为空')
  try {
    const { message, path } = await save(await toBlob(content, getMimeType(fileName)), fileName)
    report.success(overrideMessage ?? fileType + message)
    return path
  } catch (failure) {
    if (!(failure instanceof Cancelled)) report.error(`${fileType}保存失败: ${(failure as Error).message}`)
    throw failure
  }
}
