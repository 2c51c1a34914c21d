import { gzipSync } from 'node:zlib'
import { afterAll, expect, test } from 'vitest'
import { lessonTypes } from '../../../records/lesson'
import { maxTextLength } from '../../../records/limits'
import { mediaKinds } from '../../../records/media'
import { picture, sound } from '../../../tests/reader/lessons'
import { ffmpeg } from '../../media/ffmpeg'
import { startTestServer } from '../../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author } = people
const { lessons, items, pictures } = context.tables

const upload = (text: string) => call(author, 'lesson/uploadlesson', { form: { tid: 0, file: new Blob([gzipSync(text)]) } })
const lessonJson = (fields: string) => `[{"Title":"春","Type":${lessonTypes.pages},${fields}}]`

test('a small file that unpacks to more than a lesson can be is refused before any record is created', async () => {
  expect(await upload(lessonJson(`"itemvs":[{}${',{}'.repeat(2 ** 20)}]`))).toEqual({ code: 1, msg: '课件文件太大！' })
  const drawing = Buffer.from(`<svg>${' '.repeat(10 * 2 ** 20)}</svg>`).toString('base64')
  const wrongFormat = { code: 1, msg: '“春”的图片或视频：上传文件格式错误！' }
  expect(await upload(lessonJson(`"Picfilecontent0":"data:image/svg+xml;base64,${drawing}"`))).toEqual(wrongFormat)
  expect(lessons.where({})).toEqual([])
})

test('a picture in the place of a sound is refused by name', async () => {
  const reply = await upload(lessonJson(`"itemvs":[{"Title":"小猫","Aufilecontent":"${picture('猫')}"}]`))
  expect(reply).toEqual({ code: 1, msg: '“春 › 小猫”的声音：上传文件格式错误！' })
})

test('a field that hides how it becomes text is refused', async () => {
  for (const value of ['{"toString":0}', '[{"toString":0}]'])
    expect(await upload(lessonJson(`"itemvs":[{"ID":${value}}]`))).toEqual({ code: 1, msg: '课件文件已损坏，无法读取！' })
})

test('base64 that goes on after its padding is refused, not cut short', async () => {
  const reply = await upload(lessonJson(`"Picfilecontent0":"${picture('猫').replace(/=*$/, '=')}YWJj"`))
  expect(reply).toEqual({ code: 1, msg: '“春”的图片或视频无法读取！' })
})

test('items nest two deep, numbers are finite, and long texts that look like media are uploaded and downloaded quickly', async () => {
  const deep = `{"itemvs":[`.repeat(20_000) + ']}'.repeat(20_000)
  const Title = 'filecontent'.repeat(9_000)
  expect(await upload(lessonJson(`"Seq":1e999,"itemvs":[${deep},{"Title":"${Title}","Audioids":"[null]"}]`))).toMatchObject({
    code: 0,
  })
  const [lesson] = lessons.where({ Cid: author.ID })
  expect(lesson).toMatchObject({ Title: '春', Seq: 0 })
  expect(items.where({ Lid: lesson!.ID })).toHaveLength(3)
  const file = await call(author, 'lesson/downloadlesson', { body: [lesson!.ID] })
  expect(JSON.parse(file)[0].itemvs[1]).toMatchObject({ Title })
})

test('a text that no lesson needs is refused, in a file as in a form', async () => {
  const Title = '字'.repeat(maxTextLength + 1)
  const refusal = { code: 1, msg: expect.stringContaining('内容太长') }
  expect(await upload(lessonJson(`"itemvs":[{"Title":"${Title}"}]`))).toMatchObject(refusal)
  const lid = lessons.insert({ Cid: author.ID })
  expect(await call(author, 'lesson/insertitem', { body: { lid, pid: 0, title: Title } })).toMatchObject(refusal)
})

test('pictures are found by their IDs, whatever other programs call them', async () => {
  const [hill, lake] = [picture('山'), picture('湖')]
  const slot = (Picid: number, Picfilename: string, Picfilecontent = '', Piclinkid = 0) => ({
    Picid,
    Picfilename,
    Picfilecontent,
    Piclinkid,
  })
  const itemvs = [
    slot(1, 'temp.jpg', hill),
    slot(2, 'temp.jpg'),
    slot(3, 'temp.jpg', lake),
    // a reference to a copy that follows
    slot(4, 'temp.jpg', '', 5),
    slot(5, 'temp.jpg', '', -1),
  ]
  expect(await upload(JSON.stringify([{ Title: '山湖', Type: lessonTypes.pages, itemvs }]))).toMatchObject({ code: 0 })
  const [id] = lessons.ids({ Title: '山湖' })
  const slots = items.where({ Lid: id }, 'ID').map(({ Picid }) => pictures.get(Picid)!)
  const names = [...new Set(slots.map(({ Filename }) => Filename))]
  expect(slots.map(({ Filename }) => names.indexOf(Filename))).toEqual([0, 1, 2, 0, 0])
  expect(names[1]).toBe('')
  expect(slots.map(({ Linkid }) => Linkid)).toEqual([0, 0, 0, slots[4]!.ID, 0])
})

test('the thumbnail that was chosen for a film goes along with it, and one that is damaged is made again', async () => {
  const film = await ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=64x36:d=0.3', '-c:v', 'libx264', '-f', 'matroska', '-')
  const Picfilecontent = `data:video/x-matroska;base64,${film.toString('base64')}`
  const previews = [picture('封面'), 'data:image/png;base64,AAAA']
  const itemvs = previews.map((Picfilecontent_0, i) => ({ Picid: i + 1, Picfilecontent, Picfilecontent_0 }))
  const copy = { Picid: 3, Piclinkid: -1 }
  expect(await upload(JSON.stringify([{ Title: '电影', Type: lessonTypes.pages, itemvs: [...itemvs, copy] }]))).toMatchObject({
    code: 0,
  })
  const [id] = lessons.ids({ Title: '电影' })
  const [file] = JSON.parse(await call(author, 'lesson/downloadlesson', { body: [id], query: { link: 1 } }))
  const shown = file.itemvs.map((page: Record<string, unknown>) => [page.Pictype, page.Pictype_0])
  const { picture: still, video } = mediaKinds
  expect(shown).toEqual([
    [video, still],
    [video, video],
    [video, still],
  ])
})

test('a file from another JSON writer arrives whole: media, second voice, sound effects and unknown elements', async () => {
  const subtitles = `data:text/vtt; charset=utf-8;base64,${btoa('WEBVTT\n\n00:00.000 --> 00:01.000\nhi\n')}`
  const [voice, chime] = [sound(1), sound(1)]
  const audios = [{ Alterid: 7, Lessonaudioid: '3', Aufilecontent: voice }]
  const elements = [{ Static: '1', Auid: '7', audios, Picfilecontent: picture('草'), Vtfilecontent: subtitles }, { Static: 9 }]
  const written = { Title: '夏', Type: '2', Aufilecontentc: chime, lessonaudios: [{ ID: 3 }], itemvs: [{ itemvs: elements }] }
  const text = JSON.stringify([written]).replaceAll('/', '\\/').replaceAll('+', '\\u002B').replaceAll('":', '" : ')
  expect(await upload(text)).toMatchObject({ code: 0 })

  const [id] = lessons.ids({ Title: '夏' })
  const [copy] = JSON.parse(await call(author, 'lesson/downloadlesson', { body: [id] }))
  expect(copy.Aufilecontentc).toBe(chime)
  expect(copy.itemvs[0].itemvs).toMatchObject([
    {
      Picfilecontent: expect.stringMatching(/^data:image/),
      Vtfilecontent: subtitles.replace('; charset=utf-8', ''),
      audios: [{ Lessonaudioid: copy.lessonaudios[0].ID, Aufilecontent: voice }],
    },
    { Static: 9, Picfilename: '', Picfilename1: '' },
  ])
  const played = await call(author, 'lesson/getlesson', { body: { id } })
  expect(played.itemvs).toMatchObject([{ itemvs: [], itemvstatics: [{}] }])

  // The sound effect belongs to this lesson alone, and goes with it.
  const other = await call(people.stranger, 'lesson/insertlesson', { body: { title: '偷', auidc: copy.Auidc } })
  expect(await call(people.stranger, 'lesson/getlesson', { body: { id: other.id } })).toMatchObject({ Aufilenamec: '' })
  await call(author, 'lesson/deletelessons', { body: [id] })
  expect(pictures.get(copy.Auidc)).toBeUndefined()
})
