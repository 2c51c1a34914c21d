import { gzipSync } from 'node:zlib'
import { afterAll, expect, test } from 'vitest'
import { lessonTypes } from '../../../records/lesson'
import { startTestServer } from '../../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author } = people
const { lessons, items } = context.tables

const upload = (text: string) => call(author, 'lesson/uploadlesson', { form: { tid: 0, file: new Blob([gzipSync(text)]) } })
const lessonJson = (fields: string) => `[{"Title":"春","Type":${lessonTypes.pages},${fields}}]`

test('a small file that unpacks to more than a lesson can be is refused before any record is created', async () => {
  expect(await upload(lessonJson(`"itemvs":[{}${',{}'.repeat(2 ** 20)}]`))).toEqual({ code: 1, msg: '课件文件太大！' })
  const drawing = Buffer.from(`<svg>${' '.repeat(10 * 2 ** 20)}</svg>`).toString('base64')
  const wrongFormat = { code: 1, msg: '上传文件格式错误！' }
  expect(await upload(lessonJson(`"Picfilecontent0":"data:image/svg+xml;base64,${drawing}"`))).toEqual(wrongFormat)
  expect(lessons.where({})).toEqual([])
})

test('items nest two deep, numbers are finite, and long texts that look like media are uploaded and downloaded quickly', async () => {
  const deep = `{"itemvs":[`.repeat(20_000) + ']}'.repeat(20_000)
  const Title = 'filecontent'.repeat(200_000)
  expect(await upload(lessonJson(`"Seq":1e999,"itemvs":[${deep},{"Title":"${Title}","Audioids":"[null]"}]`))).toMatchObject({
    code: 0,
  })
  const [lesson] = lessons.where({ Cid: author.ID })
  expect(lesson).toMatchObject({ Title: '春', Seq: 0 })
  expect(items.where({ Lid: lesson!.ID })).toHaveLength(3)
  const file = await call(author, 'lesson/downloadlesson', { body: [lesson!.ID] })
  expect(JSON.parse(file)[0].itemvs[1]).toMatchObject({ Title })
})
