/** Posts the content of a file, gzipped or not, in chunks, and then null. */
async function postContent(file: Blob) {
  const [first, second] = new Uint8Array(await file.slice(0, 2).arrayBuffer())
  const bytes = first === 0x1f && second === 0x8b ? file.stream().pipeThrough(new DecompressionStream('gzip')) : file.stream()
  await bytes.pipeTo(new WritableStream({ write: (chunk) => postMessage(chunk, { transfer: [chunk.buffer] }) }))
  postMessage(null)
}

addEventListener('message', ({ data }: MessageEvent<Blob>) => postContent(data).catch(reportError))
