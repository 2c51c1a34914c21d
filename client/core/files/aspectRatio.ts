import { loadImage } from './image'
import { getVideoFrame } from './videoFrame'

/** Returns the height of a picture or video divided by its width. Rejects if it is unreadable. */
export async function aspectRatioOf(src: string, isVideo: boolean) {
  const image = await loadImage(isVideo ? await getVideoFrame(src) : src)
  return image.naturalHeight / image.naturalWidth
}
