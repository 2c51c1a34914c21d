import { extname } from 'node:path'

const mimeTypes: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.svg': 'image/svg+xml',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.vtt': 'text/vtt',
}

/** Returns the media type of a stored file. */
export const mimeTypeOf = (name: string) => mimeTypes[extname(name)] ?? `image/${extname(name).slice(1)}`
