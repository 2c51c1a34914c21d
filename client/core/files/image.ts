/** Loads and decodes a picture. Rejects if it is unreadable. */
export async function loadImage(src: string): Promise<HTMLImageElement> {
  const image = Object.assign(new Image(), { src })
  await image.decode()
  return image
}

/** Returns null if the canvas is too large to encode. `quality` is from 0 to 1. */
export const toJpeg = (canvas: HTMLCanvasElement, quality: number) =>
  new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality))
