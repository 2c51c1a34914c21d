import { statfs } from 'node:fs/promises'
import { reservedBytes, reservedBytesPerUser } from '../../records/limits'
import type { ServerContext } from '../db/context'
import { DiskFull } from './diskFull'
import type { Caller } from './endpoint'

async function isShort({ folder }: ServerContext, bytes = 0) {
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize - bytes < reservedBytes
}

/** Refuses to store media while little space is free, so that children can still save what they did. */
export async function checkFreeSpace(context: ServerContext, bytes = 0) {
  if (!context.usesReserve && (await isShort(context, bytes)))
    throw new DiskFull('服务器的存储空间快满了，暂时不能上传，请联系管理员！')
}

/** Returns a line for whoever runs the server while nobody can upload. */
export const missingSpace = async (context: ServerContext) =>
  (await isShort(context)) ? [`存储空间快满了：不能上传图片、声音和视频。请留出 ${reservedBytes / 2 ** 30} GB 以上的空间。`] : []

/** What each user has saved of the reserved space since the server's start. */
const used = new Map<number, number>()

/** Refuses a learning record only if little space is free and its owner has used up his share of that. */
export async function takeReservedSpace(context: ServerContext, { ID }: Pick<Caller, 'ID'>, bytes: number) {
  if (!(await isShort(context, bytes))) return
  const total = (used.get(ID) ?? 0) + bytes
  if (total > reservedBytesPerUser) throw new DiskFull('服务器的存储空间快满了，请联系管理员！')
  used.set(ID, total)
}
