// The sizes and checks of the compression and video dialogs. Their fields hold numbers as the digits that were typed.
import { mediaKinds, type Picinfo } from '../../../records/media'
import { compressionTargets, minSidePixels, outputsVideo } from '../../../records/mediaTools'
import type { Invalid } from '../../kit/invalid'

/** A condition, and for when it doesn't hold the message and the field to blame. */
export type Check = readonly [holds: boolean, message: string, field: string]

export function firstFailure(checks: readonly Check[]): Invalid | undefined {
  const [, message, field] = checks.find(([holds]) => !holds) ?? []
  return field && message ? [field, message] : undefined
}

type Size = Pick<Picinfo, 'Width' | 'Height'>

export const scaledSize = ({ Width, Height }: Size, ratio: number): Size => ({
  Width: Math.round(Width * ratio),
  Height: Math.round(Height * ratio),
})

/** Returns the ratio, in tenths from 0.1 to 1, that comes closest to a wanted width, height or both. */
export function ratioFor(stored: Size, { Width = Infinity, Height = Infinity }: Partial<Size>): number {
  if (Width > stored.Width && Width < Infinity) return 1
  return Math.max(0.1, Math.round(10 * Math.min(1, Width / stored.Width, Height / stored.Height)) / 10)
}

export interface Compression extends Size {
  Target: number
  Pictureformat: string
  Videoformat: string
  /** KB */
  Size: number
  Frames: number
}

export const takesFrame = (Type: number, target: number) =>
  Type === mediaKinds.video && target === compressionTargets.pictureThumbnail

/** `toSize`: the compression aims at the size in KB. */
export function compressionChecks(form: Compression, stored: Picinfo, toSize: boolean): Check[] {
  const ignoresFrame = !takesFrame(stored.Type, form.Target)
  return [
    outputsVideo(stored.Type, form.Target)
      ? [!!form.Videoformat, '请选择目标视频格式！', 'Videoformat']
      : [!!form.Pictureformat, '请选择目标图片格式！', 'Pictureformat'],
    [form.Width >= minSidePixels, '目标宽度不能小于10px！', 'Width'],
    [form.Width <= stored.Width, '目标宽度不能大于原始宽度！', 'Width'],
    [form.Height >= minSidePixels, '目标高度不能小于10px！', 'Height'],
    [form.Height <= stored.Height, '目标高度不能大于原始高度！', 'Height'],
    [!toSize || form.Size >= 10, '目标大小不能小于10kb！', 'Size'],
    [!toSize || form.Size <= stored.Size, '目标大小不能大于原始大小！', 'Size'],
    [ignoresFrame || form.Frames > 0, '截取帧不能小于0！', 'Frames'],
    [ignoresFrame || form.Frames <= stored.Frames, '截取帧不能大于原视频帧数！', 'Frames'],
  ]
}

/** A rectangle in the video's pixels, and a time range in seconds. */
export type Selection = Record<'x' | 'y' | 'width' | 'height' | 'from' | 'to', number>

/** Returns the checks of each command of the video dialog. */
export function videoChecks({ x, y, width, height, from, to }: Selection, { Width, Height, Videolength }: Picinfo) {
  const size = (subject: string): Check[] => [
    [width >= minSidePixels, `${subject}宽度不能小于10px！`, 'width'],
    [height >= minSidePixels, `${subject}高度不能小于10px！`, 'height'],
  ]
  const inside = (subject: string): Check => [
    x + width <= Width && y + height <= Height,
    `${subject}不能超出视频尺寸！`,
    x + width > Width ? 'width' : 'height',
  ]
  const times = (subject: string): Check[] => [
    [from <= Videolength, `${subject}开始时间不能大于视频长度！`, 'from'],
    [to <= Videolength + 1, `${subject}结束时间不能大于视频长度！`, 'to'],
  ]
  const length = (subject: string, name: string): Check => [
    to - from >= 1,
    `${subject}结束时间不能小于${subject}开始时间，且${name}不能小于 1 秒！`,
    'to',
  ]
  return {
    cut: [...size('裁剪'), inside('裁剪尺寸'), ...times('裁剪'), length('裁剪', '裁剪视频长度')],
    resize: [...size('目标'), ...times('目标'), length('目标', '目标视频长度')],
    overlay: [...size('图片'), inside('图片'), ...times('图片'), length('目标', '时长')],
    sound: [...times(''), length('', '音频长度')],
    insert: [...times('目标'), [to >= from, '目标结束时间不能小于目标开始时间！', 'to']] as Check[],
  }
}
