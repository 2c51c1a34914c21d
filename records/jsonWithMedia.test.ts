import { expect, test } from 'vitest'
import { Base64Decoder } from './base64'
import { cutJson, type EmbeddedMedium, type JsonLimits, JsonTooLarge } from './jsonPieces'
import { JsonJoiner } from './jsonWithMedia'

async function* chunksOf(text: string | Uint8Array, length: number) {
  const bytes = typeof text === 'string' ? new TextEncoder().encode(text) : text
  for (let at = 0; at < bytes.length; at += length) yield bytes.subarray(at, at + length)
}

/** Stores a medium as its type and its content. */
async function store({ type, base64 }: EmbeddedMedium) {
  const decoder = new Base64Decoder()
  const parts: Uint8Array[] = []
  for await (const part of base64) parts.push(Uint8Array.from(decoder.decode(part)))
  return `${type} ${Buffer.concat(parts).toString('base64')}`
}

/** Chunks of five bytes cut through characters, escapes and keys. */
async function read(text: string | Uint8Array, chunkLength = 5, limits?: JsonLimits) {
  const joiner = new JsonJoiner((stored: string) => stored)
  let json: unknown
  for await (const piece of cutJson(chunksOf(text, chunkLength), store, limits)) json = joiner.add(piece)
  return json
}

test('JSON is read as by JSON.parse, wherever the chunks end', async () => {
  const text = String.raw`[{"index":3,"a":{"index":0},"b":[[{"c":"}{["}],null,{}],"__proto__":{"d":"\\\\\"\\"},"7":{"e":-1e3},
    "a":{"春😀":"\ud83d\ude00\n"},"f":"filecontent","g":["filecontent","data:;base64,"],"Aufilecontent":"data:;base64,abcd",
    "Aufilecontent":"","Vtfilecontent": ""}]`
  for (let length = 1; length <= text.length; length++)
    expect(JSON.stringify(await read(text, length))).toBe(JSON.stringify(JSON.parse(text)))
})

test('IDs beyond the safe integers stay apart, with all that refers to them, and nothing else changes', async () => {
  const [a, b] = ['7205759403792793601', '7205759403792793602']
  const others = { Title: a, Left0: 33.333333333333336, ID: 5, Result: '{"pic":"data:;base64,+7205759403792793601="}' }
  const cues = JSON.stringify(JSON.stringify([{ ID: '?' }])).replace(String.raw`\"?\"`, a)
  const text = `[{"ID":${a},"Mid":"5,${b}","Audioids":${cues}},{"ID": "${b}"},${JSON.stringify(others)}]`
  const [first, second, third] = (await read(text, 1000)) as Record<string, unknown>[]
  expect(third).toEqual(others)
  expect(Number(second!.ID)).toBe((first!.ID as number) + 1)
  expect(first).toMatchObject({ Mid: `5,${second!.ID}`, Audioids: JSON.stringify([{ ID: first!.ID }]) })
})

test('a large medium with escaped line breaks is decoded, wherever the chunks end', async () => {
  const base64 = Buffer.alloc(70_001, 'Qelvo?').toString('base64')
  const Picfilecontent = `data:video/mp4;base64,${base64.replace(/.{75}/g, '$&\r\n')}`
  const json = (await read(JSON.stringify({ Picfilecontent }), 1000)) as { Picfilecontent: string }
  expect(json.Picfilecontent === `video/mp4 ${base64}`).toBe(true)
})

test.each([
  [String.raw`"data:image\/png;base64,a\/b\u002B"`, 'image/png a/b+'],
  [' \n "data:text/vtt; charset=utf-8;base64,abcd"', 'text/vtt abcd'],
  ['"data:video/webm;codecs=vp8,opus;base64,abcd"', 'video/webm abcd'],
  ['"data:image/png;base64,"', ''],
  ['null', ''],
])('the content %s is read as JSON says', async (content, Picfilecontent) => {
  const Title = '"Aufilecontent":"data:;base64,春'
  const text = `\uFEFF[{"Title":${JSON.stringify(Title)}, "Picfilecontent" :${content}, "Au\\u0066ilecontent":${content}}]\n`
  for (const length of [1, 5, 1000])
    expect(await read(text, length)).toEqual([{ Title, Picfilecontent, Aufilecontent: Picfilecontent }])
})

test.each([
  '"https://example.com/a.mp3"',
  ...['?', 'a', 'ab=', 'ab==cd', 'a===', 'ab\u00e9'].map((base64) => `"data:audio/mpeg;base64,${base64}"`),
  '{"path":"a"}',
  '7',
])('the content %s is an error that names its place', (content) =>
  expect(read(`[{"itemvs":[{"Aufilecontent":${content},"Title":"小草"}],"Title":"春天"}]`)).rejects.toThrow(
    '“春天 › 小草”的声音无法读取！',
  ),
)

test.each([
  '',
  '[{"Title":"春"}',
  '[{"Title":"春',
  '[]x',
  '[][]',
  '[{]}',
  '{}}',
  '[{}{}]',
  '[1\n 2]',
  '["a\n b"]',
  '[\uFEFF]',
  '{"a":"\\',
  String.raw`{"Picfilecontent":"data:;base64,ab\x"}`,
  String.raw`{"Picfilecontent":"data:;base64,ab\u2B"}`,
  new Uint8Array([34, 0xe6, 34]),
])('%j is no JSON', (text) => expect(read(text)).rejects.toThrow(SyntaxError))

const limits = { mediumLength: 200, textLength: 50, objectLength: 20, keyLength: 20, specialStrings: 1, nodes: 2, media: 1 }

test.each(Object.keys(limits) as (keyof JsonLimits)[])('%s is limited, and indentation does not count', async (limit) => {
  const text = JSON.stringify([{ Picfilecontent: `data:;base64,${'a'.repeat(100)}` }], null, 10)
  await read(text, 1000, limits)
  await expect(read(text, 1000, { ...limits, [limit]: limits[limit] / 4 })).rejects.toThrow(JsonTooLarge)
})
