import { common } from '../core/common'
import { extensionOf } from '../core/files/content'
import { requestStoragePermission } from '../core/device/permissions'
import { notifyError } from './messages'

/**
 * Lets the user choose files: `const [picture] = await pickFiles(common.pictypes)`. `accept` is a comma list of extensions
 * with dots. Answers none when he leaves it, or when the app may not read them.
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
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple })
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]))
    input.addEventListener('cancel', () => resolve([]))
    input.click()
  })
}

/** Says what is wrong with a file before it is sent: its size, which binds all but administrators, or its extension. */
export function checkFile(file: File, accept: string): boolean {
  const tooLarge = common.role !== 1 && file.size > common.maxfilesize * 1024 * 1024
  if (tooLarge) notifyError(`上传文件大小不能超过${common.maxfilesize}M！`)
  else if (!accept.split(',').includes(extensionOf(file.name))) notifyError('上传文件格式错误！')
  else return true
  return false
}
