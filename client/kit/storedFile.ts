import { withSpinner } from '../core/api/http'
import { fetchFile } from '../core/files/content'
import { saveFile } from '../core/files/saveFile'
import { notifyError } from './messages'

/** Fetches a stored picture, video or sound. If that fails, it shows an error and returns undefined. */
export const readStoredFile = (url: string) => withSpinner(fetchFile(url)).catch(() => notifyError('文件读取失败！'))

/** Saves a stored file on the user's device. `fileType` is what messages call it. */
export async function saveStoredFile(url: string, name: string, fileType?: string) {
  const file = await readStoredFile(url)
  if (file) await saveFile(file, name, { fileType })
}
