import { gzipSync } from 'node:zlib'
import { afterAll, expect, test } from 'vitest'
import { startTestServer } from '../../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author } = people
const { lessons, items } = context.tables

const upload = (text: string) => call(author, 'lesson/uploadlesson', { form: { tid: 0, file: new Blob([gzipSync(text)]) } })
const lessonOf = (fields: string) => `[{"Title":"春","Type":7,${fields}}]`

test('a small file that unpacks to more than a lesson can be is refused before anything is made of it', async () => {
  expect(await upload(lessonOf(`"itemvs":[{}${',{}'.repeat(2 ** 20)}]`))).toEqual({ code: 1, msg: '课件文件太大！' })
  const drawing = Buffer.from(`<svg>${' '.repeat(10 * 2 ** 20)}</svg>`).toString('base64')
  const foreign = { code: 1, msg: '上传文件格式错误！' }
  expect(await upload(lessonOf(`"Picfilecontent0":"data:image/svg+xml;base64,${drawing}"`))).toEqual(foreign)
  expect(lessons.where({})).toEqual([])
})

test('parts lie two deep, numbers are finite, and long texts that look like media go in and out in no time', async () => {
  const deep = `{"itemvs":[`.repeat(20_000) + ']}'.repeat(20_000)
  const Title = 'filecontent'.repeat(200_000)
  expect(await upload(lessonOf(`"Seq":1e999,"itemvs":[${deep},{"Title":"${Title}","Audioids":"[null]"}]`))).toMatchObject({
    code: 0,
  })
  const [lesson] = lessons.where({ Cid: author.ID })
  expect(lesson).toMatchObject({ Title: '春', Seq: 0 })
  expect(items.where({ Lid: lesson!.ID })).toHaveLength(3)
  const file = await call(author, 'lesson/downloadlesson', { body: [lesson!.ID] })
  expect(JSON.parse(file)[0].itemvs[1]).toMatchObject({ Title })
})
