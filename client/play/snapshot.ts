interface SnapshotOptions {
  /** pixels of the picture for one CSS pixel */
  scale: number
  /** The part to keep, in CSS pixels from the element's top left corner; by default all of it. */
  region?: { left: number; top: number; width: number; height: number }
  /** selectors of what is left out */
  exclude?: string[]
}

/** Returns a picture of an element as it is drawn, with videos as their current frame. The renderer loads on first use. */
export async function snapshot(element: HTMLElement, { scale, region, exclude }: SnapshotOptions): Promise<HTMLCanvasElement> {
  const { snapdom } = await import('@zumer/snapdom')
  const whole = await snapdom.toCanvas(element, { scale, dpr: 1, exclude, embedFonts: true })
  if (!region) return whole
  const [width, height] = [region.width, region.height].map((side) => Math.max(1, Math.round(side * scale)))
  const part = Object.assign(document.createElement('canvas'), { width, height })
  part.getContext('2d')!.drawImage(whole, -region.left * scale, -region.top * scale)
  return part
}
