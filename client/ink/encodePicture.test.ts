/*
 * Runs encodePicture against a fake canvas whose file sizes follow a formula, so that the type and
 * size it settles on can be predicted. Each case first replaces the shared `content`, which the
 * canvas reads only when it is asked for pixels or a file.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Encoding, encodePicture } from './encodePicture'

/** What a canvas holds, and the types that its browser can write. */
let content = { isPhoto: true, isOpaque: true, types: ['image/jpeg', 'image/webp'] }
const side = 1000

/** It writes files of a likely size, and no pixels. */
class Canvas {
  constructor(
    readonly width = side,
    readonly height = side,
  ) {}
  getContext = () => ({
    canvas: this,
    drawImage() {},
    // One value in all channels makes every alpha 255 or 0, which decides between JPEG and WebP.
    getImageData: () => ({ data: new Uint8Array(4 * this.width * this.height).fill(content.isOpaque ? 255 : 0) }),
  })
  async convertToBlob({ type = 'image/png', quality = 1 } = {}) {
    const isCompressed = content.types.includes(type)
    // At quality 0.75 this gives 0.5 × 0.42 = 0.21, or about 211,000 bytes for the full canvas.
    // That is the first quality to fit the 1.2 × 0.2 × 1,000,000 = 240,000 bytes that `photo`
    // allows.
    const bytesPerPixel = isCompressed ? 0.5 * quality ** 3 : content.isPhoto ? 1.2 : 0.1
    // A type that can't be written yields a PNG, which ignores the quality. For `safari` that is
    // 1.2 million bytes, so the sides shrink to 0.8 and 768,000 remain.
    return { type: isCompressed ? type : 'image/png', size: this.width * this.height * bytesPerPixel }
  }
}
beforeAll(() => void vi.stubGlobal('OffscreenCanvas', Canvas))
afterAll(() => void vi.unstubAllGlobals())

const photo = { photoBytes: 0.2 }
const seeThrough = { isOpaque: false }
const safari = { isOpaque: false, types: ['image/jpeg'] }

test.each<[string, Partial<typeof content>, Encoding, type: string, maxBytes: number]>([
  ['a photo keeps its size', {}, photo, 'jpeg', 240_000],
  ['a photo that was compressed hard is not spoilt further', {}, { photoBytes: 0.01 }, 'jpeg', 70_000],
  ['a photo with a hole keeps its size too', seeThrough, photo, 'webp', 240_000],
  ['a photo of a newer format sets no measure', {}, { photoBytes: Infinity }, 'jpeg', 400_000],
  ['a drawing becomes a PNG', { isPhoto: false }, {}, 'png', 100_000],
  ['a download has no losses', {}, { ...photo, isLossless: true }, 'png', 1.2e6],
  ['what is too large for a PNG is compressed', {}, { maxBytes: 600_000 }, 'jpeg', 600_000],
  ['what is still too large gets fewer pixels', {}, { ...photo, maxBytes: 20_000 }, 'jpeg', 20_000],
  ['Safari makes a smaller PNG of what is transparent', safari, { maxBytes: 1e6 }, 'png', 1e6],
])('%s', async (_, shown, encoding, type, maxBytes) => {
  content = { isPhoto: true, isOpaque: true, types: ['image/jpeg', 'image/webp'], ...shown }
  const context = new Canvas().getContext() as unknown as OffscreenCanvasRenderingContext2D
  const { size, ...made } = await encodePicture(context, encoding)
  expect(made.type).toBe(`image/${type}`)
  expect(size).toBeLessThanOrEqual(maxBytes)
  // Without a lower bound, a picture compressed far too hard would pass too.
  expect(size).toBeGreaterThan(maxBytes / 2)
})
