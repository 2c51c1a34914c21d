/*
 * Turns requests to cut, resize, overlay or extend a stored video into lists of clips with ffmpeg
 * filters, which `joinClips` encodes. Each request first has its video opened and measured, then
 * its numbers are checked against those measurements, and only then does encoding start. The
 * results go through `rewriteFile` for the picture record. Extracting the sound is the exception:
 * it runs ffmpeg directly and inserts an audio record instead.
 */
import { join } from 'node:path'
import sharp from 'sharp'
import { audioFolders } from '../../../records/folders'
import { mediaKinds, type Picture } from '../../../records/media'
import { minSidePixels, videoCuts } from '../../../records/mediaTools'
import { checkUsesMedia, editsMedium } from '../../access/media'
import type { ServerContext } from '../../db/context'
import { type Call, done, type Endpoints, refuse } from '../../http/endpoint'
import { int, type Keys, wholeNumbers } from '../../http/values'
import { mediaPath } from '../files'
import { inspectFile, sharpLimits } from '../inspect'
import { mediaUrl } from '../slots'
import { withSharpThread } from '../thumbnail'
import { uploadedPaths } from '../uploads'
import { editablePicture, rewriteFile, runTool } from './rewrite'
import { even, inputOf, joinClips, openVideo, scaleTo, slowFfmpeg, type Video } from './video'

type EditCall = Call<Keys<'id' | 'x' | 'y' | 'width' | 'height' | 'from' | 'to' | 'opt' | 'width0' | 'height0' | 'sourceid'>>

/** A video may be enlarged up to this many pixels a side. */
const maxSidePixels = 4096

/**
 * Returns the requested part in seconds, which is never empty. The end may lie past the end of the
 * video, because `joinClips` measures a clip only up to the video's length.
 */
function spanOf({ body }: EditCall, video: Video) {
  const span = wholeNumbers(body, ['from', 'to'])
  if (span.from >= video.Videolength) refuse('开始时间不能大于视频长度！')
  return span.to > span.from ? span : refuse('结束时间不能小于开始时间！')
}

function sizeOf({ body }: EditCall) {
  const size = wholeNumbers(body, ['width', 'height'])
  return Math.min(size.width, size.height) < minSidePixels ? refuse(`宽度和高度不能小于${minSidePixels}px！`) : size
}

function rectangleOf(call: EditCall, { Width, Height }: Video) {
  // The rectangle may touch the right and lower edges: in a video 640 wide, x 600 with width 40 is
  // accepted and width 41 is refused.
  const { x, y, width, height } = { ...wholeNumbers(call.body, ['x', 'y']), ...sizeOf(call) }
  return x + width > Width || y + height > Height ? refuse('不能超出视频尺寸！') : { x, y, width, height }
}

/** Refuses a request whose `width0` and `height0` show that the sender didn't see the video as it is now. */
function checkFrameSize({ body }: EditCall, { Width, Height }: Video) {
  const { width0, height0 } = wholeNumbers(body, ['width0', 'height0'])
  if (width0 !== Width || height0 !== Height) refuse('视频的尺寸已经改变，请重新打开再试！')
}

/** Returns the path of the uploaded file, which must be of this kind. */
async function uploadedFile(call: EditCall, kind: number) {
  // Only the first file counts. `uploadedPaths` has already refused a request without files, so
  // there is one.
  const [file] = uploadedPaths(call)
  return (await inspectFile(file!))?.Type === kind ? file! : refuse('上传文件格式错误！')
}

/** The endpoints that edit a stored video. The result is always an MP4. */
export function videoEditingEndpoints(context: ServerContext): Endpoints {
  const editsVideo = (edit: (picture: Picture, video: Video, call: EditCall) => unknown) =>
    editsMedium(
      context,
      'picture',
      ({ body }: EditCall) => body.id,
      async (id, call) => {
        const picture = editablePicture(context, id)
        // Picture records also hold plain pictures; `openVideo` refuses a file whose container it
        // doesn't recognize.
        return edit(picture, await openVideo(mediaPath(context.folder, picture.Filename)), call)
      },
    )

  /** The sound gets a record among the caller's trial sounds, because a file without a record is deleted. */
  function extractSound(picture: Picture, video: Video, call: EditCall) {
    const span = spanOf(call, video)
    // Without an audio stream, `-map 0:a:0` below would make ffmpeg fail.
    if (!video.hasSound) refuse('这个视频没有声音！')
    async function writeMp3(_: string, workFolder: string) {
      const mp3 = join(workFolder, 'sound')
      // A span from 3 to 8 becomes `-ss 3 -t 5` before the input. The output name has no
      // extension, so `-f mp3` must name the format.
      await slowFfmpeg(...inputOf({ video, ...span }), '-map', '0:a:0', '-q:a', '2', '-f', 'mp3', mp3)
      return mp3
    }
    return runTool(context, picture, [mediaKinds.sound], writeMp3, ({ Filename }) => {
      const Cdate = new Date().toISOString()
      context.tables.audios.insert({ Tid: audioFolders.testautreeID, Title: picture.Title, Filename, Cid: call.user.ID, Cdate })
      return done(mediaUrl(Filename))
    })
  }

  async function cut(picture: Picture, video: Video, call: EditCall) {
    const { opt } = wholeNumbers(call.body, ['opt'])
    if (!Object.values<number>(videoCuts).includes(opt)) refuse('请求格式错误！')
    // This comes before the rectangle is read, so a request for the sound alone needs none.
    if (opt === videoCuts.soundOnly) return extractSound(picture, video, call)
    const { x, y, width, height } = rectangleOf(call, video)
    const { from, to } = spanOf(call, video)
    // A width of 101 is cropped to 100 for the encoder. `exact=1` keeps ffmpeg from rounding an
    // odd x or y to suit the subsampled colours.
    const filter = `crop=${even(width)}:${even(height)}:${x}:${y}:exact=1`
    // Removing 3 to 5 from a video of 10 seconds leaves the clips 0 to 3 and 5 to 10. If `from` is
    // 0 or `to` reaches the end, the clip on that side is empty and `joinClips` skips it; if both
    // are empty, it refuses.
    const spans = opt === videoCuts.keepInside ? [{ from, to }] : [{ to: from }, { from: to }]
    const clips = spans.map((span) => ({ video, filter, ...span }))
    await rewriteFile(context, picture, (_, workFolder) => joinClips(clips, workFolder))
    return done()
  }

  async function resize(picture: Picture, video: Video, call: EditCall) {
    const { width, height } = sizeOf(call)
    if (Math.max(width, height) > maxSidePixels) refuse(`宽度和高度不能大于${maxSidePixels}px！`)
    // The span applies here too, so resizing also trims the video to it.
    const clip = { video, ...spanOf(call, video), filter: scaleTo(width, height) }
    await rewriteFile(context, picture, (_, workFolder) => joinClips([clip], workFolder))
    return done()
  }

  async function overlayPicture(picture: Picture, video: Video, call: EditCall) {
    const { x, y, width, height } = rectangleOf(call, video)
    const { from, to } = spanOf(call, video)
    checkFrameSize(call, video)
    const file = await uploadedFile(call, mediaKinds.picture)
    // `joinClips` puts `[s0]` before this filter, so the video is the base and input 1, the PNG,
    // lies on top. That index holds only while there is exactly one clip. The picture shows from
    // `from` up to but not including `to`, and the quotes keep the commas inside the expression
    // from ending the filter. The final scaling makes odd sides even.
    const filter = `[1:v]overlay=${x}:${y}:format=auto:enable='gte(t,${from})*lt(t,${to})',${scaleTo(video.Width, video.Height)}`
    await rewriteFile(context, picture, async (_, workFolder) => {
      const overlay = join(workFolder, 'overlay.png')
      // The picture is turned upright first, so that width and height mean its sides as seen, then
      // stretched to fill the rectangle whatever its proportions.
      await withSharpThread(() => sharp(file, sharpLimits).autoOrient().resize(width, height, { fit: 'fill' }).toFile(overlay))
      return joinClips([{ video, filter }], workFolder, { overlay })
    })
    return done()
  }

  /** Returns the path of the video to insert. One from the library is named by `sourceid`, since it may be too large to upload. */
  function videoToInsert(call: EditCall) {
    const id = int(call.body.sourceid)
    if (!id) return uploadedFile(call, mediaKinds.video)
    // The ID comes from the request, so the caller's right to use that record is checked before
    // its file is read.
    checkUsesMedia(context, 'picture', call.user, [id])
    const source = context.tables.pictures.get(id)
    return source?.Type === mediaKinds.video ? mediaPath(context.folder, source.Filename) : refuse('请选择视频格式文件！')
  }

  /** Inserts a video at `from`, whole if `to` is the same, and otherwise until `to` at the latest. Nothing of the stored video is lost. */
  async function insertVideo(picture: Picture, video: Video, call: EditCall) {
    const { from, to } = wholeNumbers(call.body, ['from', 'to'])
    if (to < from) refuse('结束时间不能小于开始时间！')
    checkFrameSize(call, video)
    const inserted = await openVideo(await videoToInsert(call))
    // Undefined means the whole video. With `from` 5 and `to` 8, a video of 10 seconds is cut to
    // 3, while one of 2 seconds goes in whole.
    const seconds = to > from && to - from < inserted.Videolength ? to - from : undefined
    const filter = scaleTo(video.Width, video.Height)
    // All clips must come out in one size, so the inserted video is shrunk or enlarged to fit and
    // centred between bars. A square of 400 in a frame of 640 by 360 becomes 360 by 360, with bars
    // of 140 on the left and right.
    const letterbox = `${filter}:force_original_aspect_ratio=decrease:force_divisible_by=2,pad=${even(video.Width)}:${even(video.Height)}:-1:-1`
    // The stored video stays first even when `from` is 0 and its clip is skipped, because
    // `joinClips` takes the frame rate from the first clip it is given. A `from` past the end
    // leaves the last clip empty, so the insertion is simply appended.
    const clips = [
      { video, to: from, filter },
      { video: inserted, to: seconds, filter: letterbox },
      { video, from, filter },
    ]
    await rewriteFile(context, picture, (_, workFolder) => joinClips(clips, workFolder))
    return done(seconds ? `只嵌入了它的前 ${seconds} 秒。` : '')
  }

  return {
    'pic/videocut': editsVideo(cut),
    'pic/videotrans': editsVideo(resize),
    'pic/addpictovideo': editsVideo(overlayPicture),
    'pic/addvideotovideo': editsVideo(insertVideo),
  }
}
