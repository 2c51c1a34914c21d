import { type Content, getMimeType, toBase64, toBlob } from './content'
import { report } from '../report'

interface Options {
  /** what is saved, as messages call it */
  fileType?: string
  /** stands in for the message of success */
  overrideMessage?: string
}

/** The save dialog was closed. Nothing went wrong, so nothing is shown. */
export class Cancelled extends Error {}

/** A title may hold anything; no part of it may lead to another folder. */
export const safeName = (name: string) => name.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/^\.+/, '')

function download(blob: Blob, name: string) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(blob)
  link.download = name
  link.click()
  // The browser has taken hold of the content by then, however large.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

/** Saves with what the device offers, and answers where that went, followed by the path where it is known. */
async function save(blob: Blob, name: string): Promise<{ told: string; path?: string }> {
  if (window.saveFileWithDialog) {
    const path = await window.saveFileWithDialog(name, new Uint8Array(await blob.arrayBuffer()))
    if (!path) throw new Cancelled('用户取消了保存')
    return { told: `已保存至: ${path}`, path }
  }
  if (window.AndroidBridge?.saveFileFromBlob) {
    window.AndroidBridge.saveFileFromBlob(await toBase64(blob), name)
    return { told: '已保存到下载目录' }
  }
  download(blob, name)
  return { told: '下载成功！' }
}

/** Saves a file for the user, tells how it went, and passes every failure on. Answers the path, where the device tells it. */
export async function saveFile(content: Content, name: string, { fileType = '文件', overrideMessage }: Options = {}) {
  const named = safeName(name.trim())
  if (!named) throw new Error('文件名不能为空')
  try {
    const { told, path } = await save(await toBlob(content, getMimeType(named)), named)
    report.success(overrideMessage ?? fileType + told)
    return path
  } catch (failure) {
    if (!(failure instanceof Cancelled)) report.error(`${fileType}保存失败: ${(failure as Error).message}`)
    throw failure
  }
}
