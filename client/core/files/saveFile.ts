import { withSpinner } from '../api/http'
import { unlessLeft } from '../api/send'
import { clientKinds, common } from '../common'
import { report } from '../report'
import { type Content, getMimeType, toBase64, toBlob } from './content'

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
function download(blob: Blob, name: string) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(blob)
  link.download = name
  link.click()
  // The browser has opened the blob by then, however large it is.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** The Android app accepts a file in chunks of this size. */
const chunkBytes = 3 * 1024 * 1024

/** Passes a file to the Android app, which offers it to other apps. */
export async function shareFile(file: Blob, name: string) {
  const app = window.AndroidInterface
  if (!app?.startFileWrite || !app.writeFileChunk) throw new Error('这个应用不能保存文件，请更新应用，或者用浏览器打开。')
  const id = `file_${Date.now()}`
  app.startFileWrite(id, safeName(name))
  for (let from = 0; from < file.size; from += chunkBytes) {
    const content = await toBase64(file.slice(from, from + chunkBytes))
    app.writeFileChunk(id, content, from + chunkBytes >= file.size)
  }
}

/**
 * Saves through the desktop shell, the Android app or a browser download. Returns the success message, and the path if
 * known.
 */
async function save(blob: Blob, name: string): Promise<{ message: string; path?: string }> {
  const shell = window.electronAPI
  if (shell?.saveFileWithDialog) {
    const bytes = new Uint8Array(await blob.arrayBuffer())
    const path = await withSpinner(unlessLeft(shell.saveFileWithDialog(name, bytes)))
    if (!path) throw new Cancelled('用户取消了保存')
    return { message: `已保存至: ${path}`, path }
  }
  if (window.AndroidBridge?.saveFileFromBlob) {
    window.AndroidBridge.saveFileFromBlob(await toBase64(blob), name)
    return { message: '已保存到下载目录' }
  }
  // A web view downloads nothing by itself, and doesn't say so.
  if (common.isAPP || common.client === clientKinds.androidApp) {
    await shareFile(blob, name)
    return { message: '已交给应用，请选择存放的地方。' }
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
