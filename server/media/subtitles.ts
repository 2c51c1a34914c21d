import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoints, refuse } from '../http/endpoint'
import { newPicture } from '../lessons/itemTree'
import { mayChange } from '../access/lessons'
import { run } from '../services/run'
import { inWorkFolder } from '../services/workFolder'
import { newName, mediaPath } from './files'
import { readText } from './kinds'
import { setPictureFile, deleteUnusedFiles } from './records'
import { uploadedPaths } from './uploads'

/** How subtitle files other than WebVTT begin, and which reader understands them. */
const readers: [start: RegExp, reader: string][] = [
  [/^\s*<SAMI/i, 'sami'],
  [/^\s*\[Script Info\]/i, 'ass'],
  [/^\s*\d+\s*\n\s*\d+:\d\d:\d\d,\d+\s*-->/, 'srt'],
]

/** Older files are written in the national character set. */
function decode(bytes: Buffer): string {
  const marked =
    bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : bytes[0] === 0xfe && bytes[1] === 0xff ? 'utf-16be' : 'utf-8'
  try {
    return new TextDecoder(marked, { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}

/** Takes subtitles into the media folder as WebVTT, the one kind that browsers show; answers the file's name. */
export const storeSubtitles = (context: ServerContext, source: string) =>
  inWorkFolder(context.folder, async (work) => {
    const text = decode(await readText(source)).replace(/\r\n?/g, '\n')
    const Filename = `${newName()}.vtt`
    const place = mediaPath(context.folder, Filename)
    if (/^WEBVTT[\s]/.test(text)) {
      await writeFile(place, text)
      return Filename
    }
    const head = text.slice(0, 1000)
    const [, reader] = readers.find(([start]) => start.test(head)) ?? refuse('上传文件格式错误！')
    const file = join(work, 'subtitles')
    await writeFile(file, text)
    await run('ffmpeg', ['-v', 'error', '-nostdin', '-f', reader, '-i', file, '-f', 'webvtt', place])
    return Filename
  })

/** Subtitles of a video belong to the element that shows it. */
export const subtitleEndpoints = (context: ServerContext): Endpoints => ({
  'item/uploadvtfile': {
    roles: authors,
    async handler(call: Call) {
      const { items, pictures } = context.tables
      function element() {
        const item = items.get(Number(call.body.itid)) ?? refuse('记录不存在！')
        return mayChange(context, call.user, [item.Lid]) ? item : refuse('没有权限修改该课程！')
      }
      element()
      const Filename = await storeSubtitles(context, uploadedPaths(call)[0]!)
      // Its element may be gone by now, and then the file goes too.
      deleteUnusedFiles(context, [Filename])
      return context.store.transaction(() => {
        const item = element()
        const Vtid = pictures.get(item.Vtid)?.ID ?? newPicture(context, call.user, '', { Pictitle: '字幕' })
        items.update(item.ID, { Vtid })
        setPictureFile(context, [Vtid], { Type: 0, Filename, Type_0: 0, Filename_0: '', Width: 0, Height: 0 })
        return done()
      })
    },
  },
})
