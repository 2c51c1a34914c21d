import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pictureFolders } from '../../records/folders'
import { roles } from '../../records/user'
import { mayChangeLessons } from '../access/lessons'
import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoints, refuse } from '../http/endpoint'
import { takeSpace } from '../http/freeSpace'
import type { Keys } from '../http/values'
import { inWorkFolder } from '../services/workFolder'
import { ffmpeg } from './ffmpeg'
import { storeContent } from './files'
import { ignoreUnreadable, readTextFile } from './inspect'
import { noFile, setPictureFile } from './records'
import { insertPicture, uploadedPaths } from './uploads'

/** The formats that are converted to WebVTT: a line near a file's start, and the demuxer that ffmpeg reads it with. */
const subtitleFormats: [signature: RegExp, demuxer: string][] = [
  [/^\s*<SAMI/im, 'sami'],
  [/^\s*\[Script Info\]/im, 'ass'],
  [/^\s*(\d+\s+)?\d+:\d\d:\d\d[,.]\d+\s*-->/m, 'srt'],
]

const cueTimes = /(:\d\d)(?:[,.](\d{1,3}))?[ \t]*-->[ \t]*([\d:]{5,9})(?:[,.](\d{1,3}))?/g
/** Writes times as WebVTT does. Browsers skip a cue with the commas of SRT, and ffmpeg too skips one without milliseconds. */
const normalizeTimes = (text: string) =>
  text.replace(
    cueTimes,
    (_, start, startFraction = '', end, endFraction = '') =>
      `${start}.${startFraction.padEnd(3, '0')} --> ${end}.${endFraction.padEnd(3, '0')}`,
  )
/** Matches the line of times that begins a WebVTT cue. */
const vttCue = /^[ \t]*(\d+:)?\d\d:\d\d\.\d{3} --> /m

/** Converts subtitles of another format to WebVTT. Returns undefined if ffmpeg can't read them. */
function convertToVtt(context: ServerContext, text: string) {
  const header = text.slice(0, 1000)
  const [, demuxer] = subtitleFormats.find(([signature]) => signature.test(header)) ?? refuse('上传文件格式错误！')
  return inWorkFolder(context.folder, async (workFolder) => {
    const file = join(workFolder, 'subtitles')
    // ffmpeg skips indented lines without a warning.
    await writeFile(file, text.replace(/^[ \t\u3000]+/gm, ''))
    return ffmpeg('-f', demuxer, '-i', file, '-f', 'webvtt', '-').then(String, ignoreUnreadable)
  })
}

/** Stores subtitles as WebVTT, the only format that browsers show, and returns the filename. */
export async function storeSubtitles(context: ServerContext, source: string) {
  const text = normalizeTimes((await readTextFile(source)).replace(/\r\n?/g, '\n'))
  const vtt = /^WEBVTT\s/.test(text) ? text : await convertToVtt(context, text)
  if (!vtt || !vttCue.test(vtt)) refuse('文件中没有可以读取的字幕！')
  takeSpace(context, vtt.length, 'besides')
  return storeContent(context, vtt, '.vtt')
}

/** Subtitles of a video belong to the element that shows it. */
export const subtitleEndpoints = (context: ServerContext): Endpoints => ({
  'item/uploadvtfile': {
    roles: authors,
    async handler(call: Call<Keys<'itid'>>) {
      const { items, pictures } = context.tables
      function editableElement() {
        const item = items.get(Number(call.body.itid)) ?? refuse('记录不存在！')
        return mayChangeLessons(context, call.user, [item.Lid]) ? item : refuse('没有权限修改该课程！')
      }
      editableElement()
      const Filename = await storeSubtitles(context, uploadedPaths(call)[0]!)
      // The element may have been deleted meanwhile; the file is then deleted too.
      context.store.releaseFiles([Filename])
      return context.store.transaction(() => {
        const item = editableElement()
        const Tid = call.user.Role === roles.administrator ? pictureFolders.syslspictreeID : pictureFolders.perlspictreeID
        const Vtid = pictures.get(item.Vtid)?.ID ?? insertPicture(context, call.user, { Tid, Title: '字幕' })
        items.update(item.ID, { Vtid })
        setPictureFile(context, [Vtid], { ...noFile, Filename })
        return done()
      })
    },
  },
})
