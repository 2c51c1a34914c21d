import { type Item, item, itemReplyFields, pageTypes } from '../../records/item'
import { type Item0, item0, item0ReplyFields, uses } from '../../records/item0'
import { type Lesson, lesson, lessonTypes } from '../../records/lesson'
import type { Lessonstep } from '../../records/lessonstep'
import { sysNodes } from '../../records/sys'
import type { callApi, ApiRequest } from '../../server/testing/callApi'

/** Embedded media, as data URLs in a lesson file. */
interface EmbeddedMedia {
  Picfilecontent?: string
  Picfilecontent1?: string
  Aufilecontent?: string
  Aufilecontent0?: string
}
type Post = (who: 'administrator' | 'author', endpoint: string, request?: ApiRequest) => ReturnType<typeof callApi>

let sounds = 0

/**
 * Returns a quiet hum as a data URL. It is plain WAV, so that no test depends on a codec. Each is a little longer than the one
 * before, because the server stores equal sounds once.
 */
export function sound(seconds: number): string {
  const rate = 8000
  const samples = Buffer.from(Array.from({ length: Math.round(seconds * rate) + ++sounds }, (_, i) => 128 + 8 * Math.sin(i / 4)))
  const header = Buffer.alloc(44)
  header.write('RIFF')
  header.writeUInt32LE(36 + samples.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  for (const [at, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const)
    header.writeUInt16LE(value, at)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate, 28)
  header.write('data', 36)
  header.writeUInt32LE(samples.length, 40)
  return `data:audio/wav;base64,${Buffer.concat([header, samples]).toString('base64')}`
}

export const picture = (text: string, colour = '#f2b33d') =>
  `data:image/svg+xml;base64,${Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200"><rect width="200" height="200" fill="${colour}"/><text x="100" y="140" font-size="120" text-anchor="middle">${text}</text></svg>`,
  ).toString('base64')}`

let id = 1
export const element = (fields: Partial<Item0> & EmbeddedMedia): Item0 => ({
  ...item0,
  ...item0ReplyFields,
  ID: id++,
  Static: uses.dynamic,
  ...fields,
})

/** Returns a page with its elements in the given order, one below the other. */
export const lessonPage = ({ elements = [], ...fields }: Partial<Item> & EmbeddedMedia & { elements?: Item0[] }): Item => ({
  ...item,
  ...itemReplyFields,
  ID: id++,
  Type: pageTypes.reading,
  Pointspeed: 0,
  ...fields,
  itemvs: elements.map((each, i) => ({ ...each, Seq: 10 * (i + 1), Top0: 10 * (i + 1), Top1: 10 * (i + 1) })),
})

/** Creates a page lesson on the server and returns its ID. */
export async function createLesson(post: Post, { itemvs = [], ...fields }: Partial<Lesson>): Promise<number> {
  const record = { ...lesson, Type: lessonTypes.combined, Title: `课程${id++}`, ...fields }
  const pages = itemvs.map((each, i) => ({ ...each, Seq: 10 * (i + 1) }))
  const file = new Blob([JSON.stringify([{ ...record, itemvs: pages }])])
  await post('author', 'lesson/uploadlesson', { form: { tid: 0, file } })
  const [created] = await post('author', 'lesson/getlessons', { body: { title: record.Title } })
  return created.ID
}

/** Uploads the system's sounds for right, wrong and page turns, and returns their IDs as lesson fields. */
export async function uploadSoundEffects(post: Post) {
  const add = async (sysid: number, name: string) => {
    const file = new File([Buffer.from(sound(0.2).split(',')[1]!, 'base64')], `${name}.wav`)
    await post('administrator', 'pic/uploadpictures', { form: { sysid, tid: 0, userid: 0, bbsid: 0, replace: 0, file } })
    const [created] = await post('administrator', 'pic/getpictures', { form: { sysid } })
    return created.ID as number
  }
  return {
    Auidc: await add(sysNodes.rightSounds, 'right'),
    Auidf: await add(sysNodes.wrongSounds, 'wrong'),
    Auidp: await add(sysNodes.turnSounds, 'turn'),
  }
}

/** Stores the step settings of a lesson, which hold for everybody who plays it. */
export function storeSteps(post: Post, lessonid: number, settings: Partial<Lessonstep>) {
  const body = Object.entries({ lessonid, ...settings }).map(([key, value]) => [key.toLowerCase(), value])
  return post('administrator', 'lessonstep/updatelessonstep', { body: Object.fromEntries(body) })
}
