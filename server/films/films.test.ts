import { afterAll, expect, test } from 'vitest'
import { lessonRoot } from '../../records/folders'
import { feeKinds, type Lesson } from '../../records/lesson'
import { startTestServer } from '../testing/testServer'

const { context, people, call, close } = await startTestServer()
afterAll(close)
const { author, student, strangerStudent } = people
const { films, lessons, pays } = context.tables

const newFilm = () => films.insert({ Userid: student.ID, Title: '四季' })
const add = (filmid: number, ids: number[]) => call(author, 'film/addfilmlessons', { body: ids, query: { filmid } })
const plays = async (who: typeof student, id: number) => (await call(who, 'lesson/getlesson', { body: { id } })).ID === id

test('a film keeps its lessons in order, each once, and opens them to its student alone', async () => {
  const filmid = newFilm()
  const [spring, summer, autumn] = ['春天', '夏', '秋天'].map((Title) => lessons.insert({ Title, Cid: author.ID })) as [
    number,
    number,
    number,
  ]
  const titles = async (title = '') =>
    (await call(author, 'film/getfilmlessons', { query: { filmid, title } })).map(({ Title }: Lesson) => Title)

  await add(filmid, [autumn, summer, 99_999])
  await add(filmid, [summer, spring])
  expect(await titles('天')).toEqual(['秋天', '春天'])
  await call(author, 'film/updatefilm', { body: { id: filmid, lids: `${spring},${autumn}` } })
  expect(await titles()).toEqual(['春天', '夏', '秋天'])
  expect([await plays(student, spring), await plays(strangerStudent, spring)]).toEqual([true, false])

  await call(author, 'film/deletefilmlessons', { body: [spring], query: { filmid } })
  await call(author, 'lesson/deletelessons', { body: [summer] })
  expect(await plays(student, spring)).toBe(false)
  expect(films.get(filmid)!.Lids).toBe(String(autumn))
})

test('a premium lesson is listed as bought, and plays in a film, only while its purchase is valid', async () => {
  const filmid = newFilm()
  const Lessonid = lessons.insert({ Title: '古诗', Feeid: feeKinds.premium, Classify: lessonRoot })
  const bought = () => call(author, 'pay/getpays', { body: { userid: author.ID }, query: { valid: 1, which: 'lesson' } })
  expect(await add(filmid, [Lessonid])).toMatchObject({ code: 1 })

  const purchase = pays.insert({ Userid: author.ID, Lessonid, Tdate: '2999-01-01' })
  await add(filmid, [Lessonid])
  expect([await bought(), await plays(student, Lessonid)]).toMatchObject([[{ Lessonid, Ltitle: '古诗' }], true])

  pays.update(purchase, { Tdate: '2001-01-01' })
  expect([await bought(), await plays(student, Lessonid)]).toEqual([[], false])
})

test('a student moves only the resume point of his film', async () => {
  const id = newFilm()
  await call(student, 'film/updatefilm', { body: { id, lid0: 5, title: '我的', lids: '1', userid: strangerStudent.ID } })
  expect(films.get(id)).toMatchObject({ Lid0: 5, Title: '四季', Lids: '', Userid: student.ID })
})

test('lessons that an order does not name keep their places', async () => {
  const id = films.insert({ Userid: student.ID, Lids: '1,2,3,4,5' })
  expect(await call(author, 'film/updatefilm', { body: { id, lids: '5,1,99,3' } })).toMatchObject({ code: 0 })
  expect(films.get(id)!.Lids).toBe('5,2,1,4,3')
})
