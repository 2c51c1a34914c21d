/** Begins each frame of a GIF that has several. */
// oxlint-disable-next-line no-control-regex -- these are the bytes of the file
const gifFrame = /\x21\xf9\x04[^]{4}\0/g
const webpAnimationFlag = 2

/** Returns whether a picture has several frames. `bytes` is its file, one character for each byte. */
export function isMoving(bytes: string) {
  if (bytes.startsWith('GIF')) return (bytes.match(gifFrame)?.length ?? 0) > 1
  // A PNG says so before its pixels.
  if (bytes.startsWith('PNG', 1)) return bytes.slice(0, bytes.indexOf('IDAT')).includes('acTL')
  if (bytes.startsWith('ftypavis', 4)) return true
  return /^RIFF[^]{4}WEBPVP8X/.test(bytes) && (bytes.charCodeAt(20) & webpAnimationFlag) > 0
}
