import { statfs } from 'node:fs/promises'
import { Refusal } from './endpoint'

/** The refusal of whatever finds no room on the server's disk. */
export class DiskFull extends Refusal {
  /** as the system's own error has it, so that a start that fails says why */
  readonly code = 'ENOSPC'

  constructor(message = '服务器的磁盘已满，无法保存，请联系管理员！') {
    super(message)
  }
}

const codes = ['ENOSPC', 'EDQUOT', 'SQLITE_FULL']

/** Returns the refusal for an error of the file system or the database that says that the disk is full. */
export function asDiskFull(error: unknown): DiskFull | undefined {
  if (error instanceof DiskFull) return error
  return codes.includes((error as { code?: string }).code ?? '') ? new DiskFull() : undefined
}

/** With less room than this, nobody can tell whether the last file that was written is whole. */
const minFreeBytes = 2 ** 20

/** Throws `DiskFull` if the disk that holds a folder has no room left. */
export async function checkRoom(folder: string) {
  const { bavail, bsize } = await statfs(folder)
  if (bavail * bsize < minFreeBytes) throw new DiskFull()
}
