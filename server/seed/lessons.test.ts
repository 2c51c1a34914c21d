import { readdirSync } from 'node:fs'
import { afterAll, expect, test } from 'vitest'
import { startTestServer } from '../testing/testServer'
import { mediaFolder } from '../media/files'
import { comfort, praise, samples, spokenTexts } from './content'
import { Ledger } from './ledger'
import { seedLessons } from './lessons'
import { generatedMedia, speechFile } from './media'
import type { SampleItem } from './sampleItem'

const server = await startTestServer()
afterAll(server.close)

const inside = ({ children = [] }: SampleItem): SampleItem[] => children.flatMap((item) => [item, ...inside(item)])

test('what the lessons show and say has been made, and nothing else', () => {
  const drawn = samples
    .flatMap((sample) => [sample, ...inside(sample)])
    .flatMap(({ picture, picture1, cover }) => [picture, picture1, cover])
  const spoken = [...samples.flatMap(({ children = [] }) => [...spokenTexts(children)]), ...praise, ...comfort]
  const made = readdirSync(generatedMedia)
  expect(made).toEqual(
    expect.arrayContaining([...drawn.filter(Boolean).map((name) => `${String(name)}.webp`), ...spoken.map(speechFile)]),
  )
  const speech = made.filter((name) => /^[\da-f]{16}\.mp3$/.test(name))
  expect(speech.toSorted()).toEqual([...new Set(spoken.map(speechFile))].toSorted())
})

const { context } = server
const seed = () => seedLessons(context, { ...server.people.administrator, device: 0 }, new Ledger(context.store))

test('every type of lesson is there, for guests too, and its media are in their slots', async () => {
  await seed()
  const { lessons } = context.tables
  expect(
    lessons
      .where({})
      .map(({ Type }) => Type)
      .toSorted(),
  ).toEqual([1, 2, 3, 4, 5, 6, 7])
  const [combined] = lessons.where({ Type: 2 })
  const lesson = await server.call(server.people.guest, 'lesson/getlesson', { body: { id: combined!.ID } })
  expect(lesson).toMatchObject({ Pictype0: 1, Aufilenamec: expect.stringMatching(/mp3$/) })
  const [reading, , choice] = lesson.itemvs
  expect((await fetch(server.address + reading.Picfilename)).status).toBe(200)
  expect((await fetch(server.address + reading.itemvs[0].Aufilename)).status).toBe(200)
  expect(choice.itemvs.map(({ Title, Correct }: SampleItem) => [Title, Correct])).toEqual([['燕子', 1], ['小鱼', 0], ['蝴蝶', 1], ['小兔', 0]]) // prettier-ignore
})

test('an upgrade leaves no sound of a lesson that was deleted', async () => {
  const { lessons, audios, pictures } = context.tables
  function withoutRecord() {
    const named = new Set([...audios.where({}), ...pictures.where({})].map(({ Filename }) => Filename))
    return readdirSync(mediaFolder(context.folder)).filter((name) => name.endsWith('.mp3') && !named.has(name))
  }
  lessons.remove(lessons.ids({ Type: 2 }))
  await expect.poll(withoutRecord).toEqual([])
  context.store.db.exec("DELETE FROM seeded WHERE Key LIKE 'picture/%/奖章'")
  await seed()
  expect(pictures.ids({ Title: '奖章' })).toHaveLength(2)
  await expect.poll(withoutRecord).toEqual([])
})
