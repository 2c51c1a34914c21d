import { common, isAdministrator } from '../core/common'
import { extensionOf, photoAdvice } from '../core/files/content'
import { requestStoragePermission } from '../core/device/permissions'
import { ask, notifyError } from './messages'

/** No app has registered these extensions. iPadOS would offer no such file, so the picker shows all and the name is checked afterwards. */
const unregistered = /\.(vornc?|srt|ssa|smi)\b/

/**
 * Opens the file picker: `const [picture] = await pickFiles(common.pictypes)`. `accept` is a comma list of extensions with
 * dots. Returns an empty list when the user cancels or the app has no storage permission.
 */
export async function pickFiles(accept: string, multiple = false): Promise<File[]> {
  if (common.isAPP) {
    try {
      await requestStoragePermission()
    } catch {
      notifyError('没有存储权限，无法选择文件！')
      return []
    }
  }
  // Browsers open the picker only within seconds of a tap, and the permission question may have been read for longer.
  const isTapExpired = navigator.userActivation?.isActive === false
  if (isTapExpired && (await ask('现在可以选择文件了。', { yes: '选择文件', type: 'info' })) !== 'yes') return []
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept: unregistered.test(accept) ? '' : accept, multiple, hidden: true })
  // WebKit forgets an input outside the document while its picker is open.
  document.body.append(input)
  const files = await new Promise<File[]>((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    input.addEventListener('cancel', () => resolve([]))
    input.click()
  })
  input.remove()
  return files
}

/** Opens the file picker for one file to upload. Returns undefined when the user cancels or the file is refused. */
export async function pickFile(accept: string): Promise<File | undefined> {
  const [file] = await pickFiles(accept)
  return file && checkFile(file, accept) ? file : undefined
}

export const pickPicture = () => pickFile(common.pictypes)

/** Returns the size of the largest file that the user may upload. Administrators have no limit. */
export const maxUploadBytes = () => (isAdministrator() ? Infinity : common.maxfilesize * 1024 * 1024)

/** Validates a file's extension and size before an upload, and shows the error. */
export function checkFile(file: File, accept: string): boolean {
  const extension = extensionOf(file.name)
  if (file.size > maxUploadBytes()) notifyError(`上传文件大小不能超过${common.maxfilesize}M！`)
  else if (accept.split(',').includes(extension)) return true
  else notifyError(`上传文件格式错误！${photoAdvice(extension)}`)
  return false
}
