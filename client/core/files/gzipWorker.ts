async function gzip(file: Blob) {
  const packed = file.stream().pipeThrough(new CompressionStream('gzip'))
  postMessage(await new Response(packed, { headers: { 'Content-Type': 'application/gzip' } }).blob())
}

// `reportError` turns a rejection into the worker's error event, which the page listens to.
addEventListener('message', ({ data }: MessageEvent<Blob>) => gzip(data).catch(reportError))
