import { isPictureOrVideo, type Picture } from '../../../records/media'
import type { ServerContext } from '../../db/context'
import { Refusal, refuse } from '../../http/endpoint'
import { inWorkFolder } from '../../services/workFolder'
import { type FileSource, mediaPath, type StoredFile } from '../files'
import { fileFields, setPictureFile, storeFiles } from '../records'

/** Returns a picture or video that has a file of its own. Tools don't work through links. */
export function editablePicture({ tables }: ServerContext, id: number): Picture {
  const picture = tables.pictures.get(id)!
  if (picture.Linkid) refuse('引用的图片/视频不能修改！')
  return isPictureOrVideo(picture.Type) ? picture : refuse('没有找到图片/视频文件！')
}

/** Makes a new file from the stored one, whose path is `source`. */
type Tool = (source: string, workFolder: string) => Promise<FileSource>

/**
 * Runs a tool on a record's file, stores the result, and only then calls `save` in a transaction. Until then the record is
 * untouched, so a failure or a kill leaves the old file in use.
 */
export const runTool = <T>(
  context: ServerContext,
  picture: Picture,
  acceptedKinds: readonly number[],
  tool: Tool,
  save: (stored: StoredFile) => T,
) =>
  inWorkFolder(context.folder, async (workFolder) => {
    const result = await tool(mediaPath(context.folder, picture.Filename), workFolder).catch((error: unknown) => {
      if (error instanceof Refusal) throw error
      // The program's message names paths of the server, so it is only logged.
      console.error(error)
      return refuse('无法处理这个文件，原文件没有改变！')
    })
    return storeFiles(context, [result], acceptedKinds, ([stored]) => {
      if (context.tables.pictures.get(picture.ID)?.Filename !== picture.Filename) refuse('文件刚刚被修改过，请重新打开再试！')
      return save(stored!)
    })
  })

/** Replaces a record's file with a tool's result, and renews its thumbnail. */
export const rewriteFile = (context: ServerContext, picture: Picture, tool: Tool) =>
  runTool(context, picture, [picture.Type], tool, (stored) => setPictureFile(context, [picture.ID], stored))

export const setThumbnail = (context: ServerContext, id: number, Type_0: number, Filename_0: string) =>
  setPictureFile(context, [id], { ...fileFields(context.tables.pictures.get(id)!), Type_0, Filename_0 })
