import { expect, test } from 'vitest'
import { JsonTooLarge, type JsonLimits, readJsonWithMedia } from './jsonWithMedia'

/** Chunks of five bytes cut through characters, escapes and keys. */
async function* chunksOf(text: string) {
  const bytes = new TextEncoder().encode(text)
  for (let at = 0; at < bytes.length; at += 5) yield bytes.subarray(at, at + 5)
}
const read = (text: string, limits?: JsonLimits) =>
  readJsonWithMedia(chunksOf(text), ({ type, base64 }) => (base64 === '?' ? undefined : [type, base64]), limits)

test.each([
  [String.raw`"data:image\/png;base64,a\/b\u002B"`, ['image/png', 'a/b+']],
  [' \n "data:text/vtt; charset=utf-8;base64,abcd"', ['text/vtt', 'abcd']],
  ['"data:video/webm;codecs=vp8,opus;base64,abcd"', ['video/webm', 'abcd']],
  ['"data:image/png;base64,"', ''],
  ['null', ''],
])('the content %s is read as JSON says', async (content, Picfilecontent) => {
  const Title = '"Aufilecontent":"data:;base64,春'
  const text = `\uFEFF[{"Title":${JSON.stringify(Title)}, "Picfilecontent" :${content}}]\n`
  expect(await read(text)).toEqual([{ Title, Picfilecontent }])
})

test.each(['"https://example.com/a.mp3"', '"data:audio/mpeg;base64,?"', '{"path":"a"}', '7'])(
  'the content %s is an error that names its place',
  (content) =>
    expect(read(`[{"itemvs":[{"Aufilecontent":${content},"Title":"小草"}],"Title":"春天"}]`)).rejects.toThrow(
      '“春天 › 小草”的声音无法读取！',
    ),
)

test.each(['', '[{"Title":"春"}', '[{"Title":"春', '[]x', '[][]'])('%j is no JSON', (text) =>
  expect(read(text)).rejects.toThrow(SyntaxError),
)

test.each(['valueBytes', 'textLength', 'nodes', 'media'] as const)('%s is limited', async (limit) => {
  const text = `[{"Picfilecontent":"data:;base64,${'a'.repeat(100)}"}]`
  const limits = { valueBytes: 200, textLength: 50, nodes: 2, media: 1 }
  await read(text, limits)
  await expect(read(text, { ...limits, [limit]: limits[limit] / 4 })).rejects.toThrow(JsonTooLarge)
})
