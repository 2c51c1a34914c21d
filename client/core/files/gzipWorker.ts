async function gzip(file: Blob) {
  const packed = file.stream().pipeThrough(new CompressionStream('gzip'))
  postMessage(await new Response(packed, { headers: { 'Content-Type': 'application/gzip' } }).blob())
}

// Reporting an error makes it the worker's own, which the page hears of.
addEventListener('message', ({ data }: MessageEvent<Blob>) => gzip(data).catch(reportError))
