import { inTimeSlices } from '../core/timeSlices'

/** Bytes that are compared in one go, without a noticeable pause. */
const chunkBytes = 2 ** 18

async function haveEqualBytes(one: Blob, other: Blob) {
  for (let from = 0; from < one.size; from += chunkBytes) {
    const read = async (blob: Blob) => new Uint8Array(await blob.slice(from, from + chunkBytes).arrayBuffer())
    const [bytes, others] = await Promise.all([read(one), read(other)])
    if (bytes.some((byte, i) => byte !== others[i])) return false
  }
  return true
}

/** Different media hardly ever have the same size, type and bytes in their middle. */
async function signatureOf(blob: Blob) {
  const middle = Math.floor(blob.size / 2)
  return `${blob.size} ${blob.type} ${await blob.slice(middle, middle + 100).text()}`
}

/** Maps the object URLs of media whose content an earlier one has too to that one's URL. */
export async function findEqualMedia(urls: readonly string[]) {
  const equal = new Map<string, string>()
  const seen = new Map<string, { url: string; blob: Blob }>()
  for await (const url of inTimeSlices(new Set(urls))) {
    if (!url.startsWith('blob:')) continue
    try {
      const blob = await (await fetch(url)).blob()
      const signature = await signatureOf(blob)
      const earlier = seen.get(signature)
      if (!earlier) seen.set(signature, { url, blob })
      else if (await haveEqualBytes(earlier.blob, blob)) equal.set(url, earlier.url)
    } catch {
      // Whoever writes the file finds that this one can't be read, and says so.
    }
  }
  return equal
}
