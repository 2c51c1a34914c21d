/** Returns whether a gzip member begins at an offset. By chance other bytes look like that once in 2 GB. */
function isHeader(bytes: Uint8Array, at: number) {
  const [second, method, flags] = bytes.subarray(at + 1)
  const system = bytes[at + 9]!
  return second === 0x8b && method === 8 && flags! < 0x20 && (system < 14 || system === 0xff)
}

function headersIn(bytes: Uint8Array) {
  const offsets: number[] = []
  for (let at = bytes.indexOf(0x1f); at >= 0; at = bytes.indexOf(0x1f, at + 1)) if (isHeader(bytes, at)) offsets.push(at)
  return offsets
}

const gunzip = (member: Blob) => new Response(member.stream().pipeThrough(new DecompressionStream('gzip'))).blob()

/**
 * Returns the content of a gzip file of several members, or with zeros after it. Both are allowed, but the browser's own
 * stream takes a single member and nothing else. Rejects if the file is damaged.
 */
export async function gunzipMembers(file: Blob): Promise<Blob> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const end = bytes.findLastIndex((byte) => byte !== 0) + 1
  // The last member ends in the length of its content, of which up to four bytes may be zeros themselves.
  const lastEnds = [0, 1, 2, 3, 4].map((zeros) => Math.min(end + zeros, file.size))
  const contents: Blob[] = []
  let start = 0
  for (const memberEnd of new Set([...headersIn(bytes), ...lastEnds])) {
    const content = await gunzip(file.slice(start, memberEnd)).catch(() => undefined)
    if (!content) continue
    contents.push(content)
    start = memberEnd
  }
  if (start < end) throw new Error('The last member is damaged.')
  return new Blob(contents)
}
