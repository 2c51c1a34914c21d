/** The stream's chunks are small, and every message costs time on both sides. */
const chunksPerMessage = 16

/** Posts the content of a file, gzipped or not, as lists of chunks, and then null. */
async function postContent(file: Blob) {
  const [first, second] = new Uint8Array(await file.slice(0, 2).arrayBuffer())
  const bytes = first === 0x1f && second === 0x8b ? file.stream().pipeThrough(new DecompressionStream('gzip')) : file.stream()
  const chunks: Uint8Array<ArrayBuffer>[] = []
  function flush() {
    postMessage(chunks, { transfer: chunks.map(({ buffer }) => buffer) })
    chunks.length = 0
  }
  await bytes.pipeTo(
    new WritableStream({
      write(chunk) {
        if (chunks.push(chunk) === chunksPerMessage) flush()
      },
      close: flush,
    }),
  )
  postMessage(null)
}

addEventListener('message', ({ data }: MessageEvent<Blob>) => postContent(data).catch(reportError))
