import type { FileLesson } from '../../records/lessonFile'
import { toBase64 } from '../core/files/content'

const contentField = /("\w{1,9}filecontent\w{0,9}":")(blob:[^"]+)/

/** bytes that are read at once */
const piece = 3 * 2 ** 20

/** The text of a lesson file. The content of its media streams in where the records hold its address. */
async function* textOf(lessons: readonly FileLesson[]) {
  for (const [i, text] of JSON.stringify(lessons).split(contentField).entries()) {
    if (i % 3 !== 2) yield text
    else {
      const medium = await (await fetch(text)).blob()
      yield `data:${medium.type};base64,`
      for (let from = 0; from < medium.size; from += piece) yield await toBase64(medium.slice(from, from + piece))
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
