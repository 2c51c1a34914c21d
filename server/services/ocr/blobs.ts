export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** A group of connected pixels, with their indices in the map where they were found. */
export interface Blob extends Box {
  pixels: number[]
}

/** Returns the groups of connected pixels whose value is at least `threshold`, and clears them in the map. */
export function takeBlobs(map: Float32Array, width: number, threshold: number): Blob[] {
  const blobs: Blob[] = []
  for (let start = 0; start < map.length; start++) {
    if (!(map[start]! >= threshold)) continue
    const pixels: number[] = []
    let [left, top, right, bottom] = [Infinity, Infinity, 0, 0]
    for (const pending = [start]; pending.length;) {
      const index = pending.pop()!
      if (!(map[index]! >= threshold)) continue
      map[index] = 0
      pixels.push(index)
      const [x, y] = [index % width, Math.floor(index / width)]
      ;[left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x + 1), Math.max(bottom, y + 1)]
      pending.push(index - width, index + width)
      if (x > 0) pending.push(index - 1)
      if (x < width - 1) pending.push(index + 1)
    }
    blobs.push({ left, top, right, bottom, pixels })
  }
  return blobs
}

/** Returns the box that holds all of the boxes. */
export const boxOf = (boxes: readonly Box[]): Box => ({
  left: Math.min(...boxes.map(({ left }) => left)),
  top: Math.min(...boxes.map(({ top }) => top)),
  right: Math.max(...boxes.map(({ right }) => right)),
  bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
})
