import { gunzipMembers } from './gzipMembers'

/** The stream's chunks are small, and every message costs time on both sides. */
const chunksPerMessage = 16

/** Posts the content of a file, gzipped or not, as lists of chunks, and then null. */
async function postContent(file: Blob, port: MessagePort) {
  const chunks: Uint8Array<ArrayBuffer>[] = []
  let length = 0
  function flush() {
    port.postMessage(chunks, { transfer: chunks.map(({ buffer }) => buffer) })
    chunks.length = 0
  }
  const post = (content: ReadableStream<Uint8Array<ArrayBuffer>>) =>
    content.pipeTo(
      new WritableStream({
        write(chunk) {
          length += chunk.length
          if (chunks.push(chunk) === chunksPerMessage) flush()
        },
        close: flush,
      }),
    )

  const [first, second] = new Uint8Array(await file.slice(0, 2).arrayBuffer())
  if (first !== 0x1f || second !== 0x8b) await post(file.stream())
  else
    await post(file.stream().pipeThrough(new DecompressionStream('gzip'))).catch(async () =>
      post((await gunzipMembers(file)).slice(length).stream()),
    )
  port.postMessage(null)
}

addEventListener('message', ({ data, ports }: MessageEvent<Blob>) => postContent(data, ports[0]!).catch(reportError))
