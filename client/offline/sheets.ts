import { common } from '../core/common'
import { extensionOf, nameWithoutExtension, toBlob, toDataUrl } from '../core/files/content'
import { compressBase64To20KB } from '../core/files/thumbnail'
import { getVideoFrame } from '../core/files/videoFrame'
import { refuse } from './lessons'

/** A picture or video that goes into a slot, or onto a page of its own. */
export interface Sheet {
  title: string
  /** 1 picture, 2 video */
  type: 1 | 2
  /** without its dot */
  extension: string
  file: Blob
  /** its small form */
  small: Blob
  /** pixels */
  width: number
  height: number
}

async function sizeOf(picture: string) {
  const image = new Image()
  image.src = picture
  await image.decode().catch(() => refuse('这张图片打不开，请换成JPG或PNG格式！'))
  return { width: image.naturalWidth, height: image.naturalHeight }
}

export async function sheetOf(file: File): Promise<Sheet> {
  const extension = extensionOf(file.name)
  const isVideo = common.videotypes.split(',').includes(extension)
  const url = URL.createObjectURL(file)
  try {
    const picture = isVideo ? await getVideoFrame(url) : await toDataUrl(file)
    const small = await toBlob(await compressBase64To20KB(picture))
    const size = await sizeOf(picture)
    return { title: nameWithoutExtension(file), type: isVideo ? 2 : 1, extension: extension.slice(1), file, small, ...size }
  } finally {
    URL.revokeObjectURL(url)
  }
}
