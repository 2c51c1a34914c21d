/*
 * Compares the real server with a bare one while 50, 200 or 1,000 pupils work through the same
 * lesson at once. The school is filled first, then one pupil attends and his replies are written
 * to replies.json, from which the bare server answers. Each round sends every chosen pupil through
 * attend, which yields a map from path to reply. The rounds alternate between the two servers, so
 * the ratio of their times shows what the real one adds to plain HTTP on the same machine.
 */
import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { Agent, request } from 'node:http'
import { join } from 'node:path'
import { pageTypes } from '../../records/item'
import { lessonTypes } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import { roles } from '../../records/user'
import type { ServerContext } from '../../server/db/context'
import { newItem, newLesson } from '../../server/lessons/itemTree'
import { mediaPath, newName } from '../../server/media/files'
import { mediaUrl } from '../../server/media/slots'
import { spawnServer } from '../../server/testing/spawnServer'
import type { Figure } from '../main'
import { median } from '../median'
import { signedIn, withOwnServer } from '../ownServer'

/** The sizes of the classes, each with the number of rounds whose median counts. */
const classes = [
  [50, 5],
  [200, 3],
  [1000, 1],
] as const
const connectionsPerPupil = 6
/**
 * A single string of 20,000 characters makes each saved record about 20 KB.
 */
const result = JSON.stringify([{ pic: 'x'.repeat(20_000) }])

/** Creates a lesson of 20 pages and 200 elements, with 20 pictures and 40 sounds, and assigns it to 1,000 pupils. */
function fill(context: ServerContext) {
  const { users, selectlessons } = context.tables
  const teacher = { ID: users.insert({ Role: roles.author }), Role: roles.author, device: 0 }
  const media: string[] = []
  // Writes a file of random bytes, which gzip cannot shrink, and adds its URL to the list that the
  // pupils load later.
  function newFile(extension: string, bytes: number) {
    const name = `${newName()}.${extension}`
    writeFileSync(mediaPath(context.folder, name), randomBytes(bytes))
    media.push(mediaUrl(name))
    return name
  }
  const Lid = newLesson(context, teacher, { Title: '春天', Type: lessonTypes.pages })
  for (let page = 0; page < 20; page++) {
    const picture = { Pictype: mediaKinds.picture, Picfilename: newFile('webp', 40_000) }
    const Pid = newItem(context, teacher, { Lid, Type: pageTypes.reading }, picture)
    // The first two of ten elements get a sound, so 20 pages have 40 sounds and 20 pictures: 60
    // files in all.
    for (let n = 0; n < 10; n++)
      newItem(context, teacher, { Lid, Pid, Title: '春天来了' }, n < 2 ? { Aufilename: newFile('mp3', 10_000) } : {})
  }
  // The pupils are signed in while the store is filled, so signing in takes no part in the
  // measured time.
  const pupils = Array.from({ length: 1000 }, () => signedIn(context, users.insert({ Role: roles.student, Pid: teacher.ID })))
  for (const { ID } of pupils) selectlessons.insert({ Userid: ID, Lessonid: Lid })
  return { Lid, media, pupils }
}
type School = ReturnType<typeof fill>

/** A pupil lists his lessons, opens one, loads its media and saves a record. Returns the replies, undefined where one failed. */
async function attend(address: string, { Lid, media }: School, { ID, Token }: School['pupils'][number]) {
  // Each pupil has an agent of his own, so the 60 files queue for at most six connections of his
  // and never share those of another pupil.
  const agent = new Agent({ keepAlive: true, maxSockets: connectionsPerPupil })
  const replies = new Map<string, Buffer[] | undefined>()
  const headers = { ID, Token, 'Accept-Encoding': 'gzip', 'Content-Type': 'application/json' }
  const send = (path: string, body?: object) =>
    new Promise((resolve) => {
      // The path is entered as failed before anything is sent. Only a good reply replaces the
      // entry, so an error or a refusal stays undefined and is counted by round.
      replies.set(path, undefined)
      const sent = request(address + path, { agent, headers, method: body ? 'POST' : 'GET' }, (response) => {
        const chunks: Buffer[] = []
        response.on('data', (chunk) => chunks.push(chunk)).on('error', resolve)
        response.on('end', () => {
          // Status 200 alone does not mean success, so the start of the body is looked at too.
          // `{"code":0` passes, while `{"code":1` and `{"code":-1` count as refusals. An empty
          // body is none.
          const isRefusal = /^{"code":[^0]/.test(chunks[0]?.toString('latin1', 0, 10) ?? '')
          // The promise is resolved in every case and its value is ignored; the map alone tells
          // success from failure. So one failed request does not end Promise.all for the rest.
          resolve(response.statusCode === 200 && !isRefusal && replies.set(path, chunks))
        })
      })
      sent.on('error', resolve).end(body && JSON.stringify(body))
    })
  // A pupil makes 63 requests: the list, the lesson, 60 files side by side, and the record once
  // all files have been answered or have failed.
  await send('/selectlesson/getselectlessons', {})
  await send('/lesson/getlesson?fromwhat=1', { id: Lid })
  await Promise.all(media.map((path) => send(path)))
  await send('/lesson/insertresult', { lessonid: Lid, result })
  // Kept-alive sockets would otherwise stay open after the pupil is done, up to 6,000 of them for
  // 1,000 pupils.
  agent.destroy()
  return replies
}

/** Returns the processor time that a process has used, in milliseconds; NaN where the system doesn't tell. */
function processorTime(pid: number) {
  if (!existsSync(`/proc/${pid}/stat`)) return NaN
  // Splitting after the process name in parentheses makes the state entry 0, so entries 11 and 12
  // are the user and system time. They are in ticks, taken as 10 ms each: 150 and 50 ticks give
  // 2,000 ms.
  const [user, system] = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]!.split(' ').slice(11, 13)
  return 10 * (Number(user) + Number(system))
}

/**
 * The time lasts until the slowest pupil is done, whereas the processor time is shared out among
 * the pupils.
 */
async function round({ address, pid }: { address: string; pid: number }, school: School, size: number) {
  const [start, used] = [performance.now(), processorTime(pid)]
  let failures = 0
  await Promise.all(
    school.pupils.slice(0, size).map(async (pupil) => {
      for (const reply of (await attend(address, school, pupil)).values()) if (!reply) failures++
    }),
  )
  return { time: performance.now() - start, processor: (processorTime(pid) - used) / size, failures }
}

/** Whole classes start at the same moment, in turns on the real server and on a bare one that sends the same bytes. */
export default () =>
  withOwnServer(fill, async (server, school): Promise<Figure[]> => {
    // A failed reply would make Buffer.concat throw here, so no gap gets into the recording.
    const replies = [...(await attend(server.address, school, school.pupils[0]!))]
    const recorded = replies.map(([path, chunks]) => [path, Buffer.concat(chunks!).toString('base64')])
    // This must be written before the bare server is spawned, since that reads the file once at
    // its start.
    writeFileSync(join(server.folder, 'replies.json'), JSON.stringify(Object.fromEntries(recorded)))
    const bare = await spawnServer(server.folder, { script: 'bench/bare.ts' })
    const figures: Figure[] = []
    try {
      for (const [size, rounds] of classes) {
        const runs = []
        for (let n = 0; n < rounds; n++) {
          const real = await round(server, school, size)
          runs.push({ ...real, ratio: real.time / (await round(bare, school, size)).time })
        }
        // Failures are added up over all rounds, so a single one breaks the limit of 0, where a
        // median could hide it. Only those on the real server count.
        const failures = runs.reduce((sum, run) => sum + run.failures, 0)
        figures.push(
          {
            label: `${size} pupils at once, against bare Fastify`,
            value: median(runs.map((run) => run.ratio)),
            unit: '×',
            max: 2,
          },
          { label: 'processor time a pupil', value: median(runs.map((run) => run.processor)), unit: 'ms', max: 15 },
          { label: 'failed', value: failures, unit: 'requests', max: 0 },
        )
      }
    } finally {
      bare.kill()
    }
    return figures
  })
