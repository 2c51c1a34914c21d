const ascii = (text: string) => new TextEncoder().encode(text)

/** Returns a GIF file that repeats forever. The frames come from `encodeFrame`, each with its own palette. */
export function joinFrames(frames: readonly Blob[], width: number, height: number): Blob {
  const screen = Uint8Array.of(width & 255, width >> 8, height & 255, height >> 8, 0x70, 0, 0)
  const repeat = Uint8Array.of(0x21, 0xff, 11, ...ascii('NETSCAPE2.0'), 3, 1, 0, 0, 0)
  return new Blob([ascii('GIF89a'), screen, repeat, ...frames, ascii(';')], { type: 'image/gif' })
}
