import { mediaKinds } from '../../records/media'
import { common } from '../core/common'
import { copyFromDisk, extensionOf, nameWithoutExtension, toBlob, toDataUrl } from '../core/files/content'
import { compressBase64To20KB } from '../core/files/thumbnail'
import { getVideoFrame } from '../core/files/videoFrame'
import { shrinkPicture } from '../ink/pictures'
import { refuse } from './store'

/** A picture or video that goes into a slot, or onto a page of its own. */
export interface PageImage {
  title: string
  /** picture or video, see `mediaKinds` */
  type: number
  /** without its dot */
  extension: string
  file: Blob
  thumbnail: Blob
  /** pixels */
  width: number
  height: number
}

/** With more pixels, 20 KB would hold only a blurred photo. */
const thumbnailPixels = 600

/** Copies a picture or video from the disk, measures it and makes its thumbnail. */
export async function toPageImage(chosen: File): Promise<PageImage> {
  const extension = extensionOf(chosen.name)
  const isVideo = common.videotypes.split(',').includes(extension)
  const file = await copyFromDisk(chosen)
  const url = URL.createObjectURL(file)
  try {
    const picture = isVideo ? await toBlob(await getVideoFrame(url)) : file
    const { copy, ...size } = await shrinkPicture(picture, thumbnailPixels).catch(() =>
      refuse('这张图片打不开，请换成JPG或PNG格式！'),
    )
    const thumbnail = await toBlob(await compressBase64To20KB(await toDataUrl(copy)))
    return {
      title: nameWithoutExtension(chosen),
      type: isVideo ? mediaKinds.video : mediaKinds.picture,
      extension: extension.slice(1),
      file,
      thumbnail,
      ...size,
    }
  } finally {
    URL.revokeObjectURL(url)
  }
}
