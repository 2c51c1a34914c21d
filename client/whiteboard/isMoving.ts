/** Begins each frame of a GIF that has several. */
// oxlint-disable-next-line no-control-regex -- these are the bytes of the file
const gifFrame = /\x21\xf9\x04[^]{4}\0/g
const webpAnimationFlag = 2
/** A PNG says before its pixels that it moves, an AVIF at its beginning. */
const movingHeader = /^(.PNG((?!IDAT)[^])*acTL|[^]{4}ftypavis)/

/** Returns whether a picture has several frames. `bytes` is its file, one character for each byte. */
export function isMoving(bytes: string) {
  if (bytes.startsWith('GIF')) return (bytes.match(gifFrame)?.length ?? 0) > 1
  if (movingHeader.test(bytes)) return true
  return /^RIFF[^]{4}WEBPVP8X/.test(bytes) && (bytes.charCodeAt(20) & webpAnimationFlag) > 0
}
