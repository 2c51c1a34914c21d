import type { FileLesson } from '../../records/lessonFile'
import { toBase64 } from '../core/files/content'

const contentField = /("\w{1,9}filecontent\w{0,9}":")(blob:[^"]+)/

/** A multiple of 3, so that the base64 of the chunks can be joined. */
const chunkBytes = 3 * 2 ** 20

/** Yields the text of a lesson file, with every object URL replaced by its content as a data URL. */
async function* textOf(lessons: readonly FileLesson[]) {
  for (const [i, text] of JSON.stringify(lessons).split(contentField).entries()) {
    if (i % 3 !== 2) yield text
    else {
      const blob = await (await fetch(text)).blob()
      yield `data:${blob.type};base64,`
      for (let from = 0; from < blob.size; from += chunkBytes) yield await toBase64(blob.slice(from, from + chunkBytes))
    }
  }
}

async function pack(lessons: readonly FileLesson[]) {
  const texts = textOf(lessons)
  const stream = new ReadableStream<string>({
    async pull(controller) {
      const { value, done } = await texts.next()
      if (done) controller.close()
      else controller.enqueue(value)
    },
  })
  const packed = stream.pipeThrough(new TextEncoderStream()).pipeThrough(new CompressionStream('gzip'))
  return new Response(packed, { headers: { 'Content-Type': 'application/gzip' } }).blob()
}

addEventListener('message', ({ data }: MessageEvent<FileLesson[]>) => pack(data).then(postMessage, reportError))
