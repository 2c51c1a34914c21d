import { afterAll, expect, test } from 'vitest'
import { lessonTypes } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import { startTestServer } from '../testing/testServer'
import { newItem, newLesson } from './itemTree'

const server = await startTestServer()
afterAll(server.close)
const { context, people, call } = server
const { pictures, items } = context.tables
const { author } = people
const caller = { ...author, device: 0 }

test('a document becomes pages after the current one', async () => {
  const pdfPages = [3, 4].map((n) => `${n} 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]>>endobj\n`).join('')
  const pdf = `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>endobj
${pdfPages}trailer<</Root 1 0 R>>`
  const lesson = newLesson(context, caller, { Title: '春', Type: lessonTypes.pages })
  newItem(context, caller, { Lid: lesson, Title: '1', Seq: 10 })
  newItem(context, caller, { Lid: lesson, Title: '2', Seq: 20 })
  const form = { lid: lesson, seq: 10, pagefrom: 1, pageto: 9, dpi: 200, forwhat: 2, file: new File([pdf], '故事.pdf') }
  expect(await call(author, 'item/uploadpdf1', { form })).toEqual({ code: 0, msg: '共2页。' })
  const pages = items.where({ Lid: lesson, Pid: 0 })
  expect(pages.map(({ Title, Seq, Bgheight }) => [Title, Seq, Bgheight])).toEqual([
    ['1', 10, 141],
    ['故事_1', 20, 50],
    ['故事_2', 30, 50],
    ['2', 40, 141],
  ])
  const [background] = items.where({ Pid: pages[1]!.ID })
  expect([pages[1]!.ID, background!.ID, pages[2]!.ID]).toEqual([1, 2, 3])
  expect(background).toMatchObject({ Title: '背景图片', Width0: 100, Height0: 50 })
  expect(pictures.get(background!.Picid)).toMatchObject({ Type: mediaKinds.picture, Width: 1112 })
  expect(await call(author, 'item/uploadpdf1', { form: { ...form, file: new Blob(['%PDF']) } })).toMatchObject({ code: 1 })

  const range = { Title: '故事', Pagefrom: 1, Pageto: 1 }
  const lessons = { classify: 0, seq: 10, lessons: JSON.stringify([range]), file: form.file }
  await call(people.administrator, 'lesson/uploadpdf', { form: lessons })
  await call(people.administrator, 'lesson/uploadpdf1', { form: lessons })
  expect(context.tables.lessons.where({ Title: '故事' })).toMatchObject([
    { ID: 1, Seq: 15 },
    { ID: lesson + 1, Seq: 15 },
  ])

  // A lesson may be deleted while its new pages are drawn.
  const short = newLesson(context, caller, { Type: lessonTypes.pages })
  await Promise.all([
    call(author, 'item/uploadpdf', { form: { ...form, lid: short } }),
    call(author, 'lesson/deletelessons', { body: [short] }),
  ])
  expect(items.where({ Lid: short })).toEqual([])
})
