/*
 * Times common requests against a store with 20,000 lessons and 660,000 items. SQL generates the
 * rows inside the database, and their IDs are computed so that lessons, items, pictures and owners
 * fit together. Requests are then timed one by one as guest, author or administrator.
 */
import { lessonRoot } from '../../records/folders'
import { feeKinds } from '../../records/lesson'
import { chiefAdminID, roles } from '../../records/user'
import type { ServerContext } from '../../server/db/context'
import { callApi, type ApiRequest, type Credentials } from '../../server/testing/callApi'
import type { Figure } from '../main'
import { median } from '../median'
import { signedIn, withOwnServer } from '../ownServer'

/** The first ID of the generated records, above those of the first data. */
const first = 1_000_000

/** Adds 5,000 users and 20,000 lessons, 400 of them the platform's, each with 3 pages of 10 elements and a picture for each. */
function fill(context: ServerContext) {
  // The values in fields are SQL expressions pasted in as they are, so text needs its own quotes.
  // They may use n, which runs from 0 to count - 1, and each row gets the ID first + n.
  const insert = (count: number, table: string, fields: Record<string, string | number>) =>
    context.store.db.exec(`WITH RECURSIVE numbers(n) AS (VALUES(0) UNION ALL SELECT n + 1 FROM numbers WHERE n < ${count - 1})
      INSERT INTO "${table}" (ID, ${Object.keys(fields).join()}) SELECT ${first} + n, ${Object.values(fields).join()} FROM numbers`)
  insert(5000, 'user', { Role: roles.author, Username: `'user' || n` })
  insert(20_000, 'lesson', {
    Cid: `${first} + n % 5000`,
    Title: `'课' || n`,
    Classify: `iif(n % 50, 0, ${lessonRoot})`,
    Feeid: `iif(n % 50, ${feeKinds.free}, ${feeKinds.public})`,
    Picid0: `${first + 660_000} + n`,
  })
  // Each lesson takes 33 items: three pages, each followed by its ten elements. Item 35 belongs to
  // lesson 1 as 35 / 33 is 1, and to page 33 as 35 % 11 is 2. Item 33 itself gets Pid 0, which
  // makes it a page.
  insert(660_000, 'item', { Lid: `${first} + n / 33`, Pid: `iif(n % 11, ${first} + n - n % 11, 0)`, Picid: `${first} + n` })
  // The first 660,000 pictures belong to the items and the last 20,000 to the lessons' Picid0. An
  // item's picture has the same Cid as its lesson.
  insert(680_000, 'picture', { Cid: `${first} + n / 33 % 5000`, Filename: `n || '.png'` })
  return { author: signedIn(context, first), administrator: signedIn(context, chiefAdminID) }
}

/** Everyday requests in the store of a large platform. */
export default () =>
  withOwnServer(fill, async ({ address }, { author, administrator }): Promise<Figure[]> => {
    async function timeOf(who: Credentials | undefined, endpoint: string, request?: ApiRequest) {
      const start = performance.now()
      const reply = await callApi(address, who, endpoint, request)
      // A refusal or an empty list comes quickly and would pass for a good time, so it stops the
      // benchmark.
      if (reply.code || reply.length === 0) throw new Error(`${endpoint}: ${JSON.stringify(reply)}`)
      return performance.now() - start
    }
    async function figure(label: string, max: number, measure: (n: number) => Promise<number>) {
      const times = []
      for (let n = 0; n < 5; n++) times.push(await measure(n))
      return { label: `among 20,000 lessons, ${label}`, value: median(times), unit: 'ms', max }
    }

    /** Returns the longest wait of somebody else. The list is not parsed, which would hold up this process instead. */
    async function waitDuringList() {
      const headers = { Token: administrator.Token, ID: String(administrator.ID) }
      const list = { finished: false }
      // Not awaited, so that other requests can be timed meanwhile. The flag is set even if the
      // request fails, which ends the loop below; awaiting the listing afterwards then throws the
      // error.
      const listing = fetch(`${address}/lesson/getlessons`, { method: 'POST', headers })
        .then((response) => response.body!.pipeTo(new WritableStream()))
        .finally(() => (list.finished = true))
      let longest = 0
      while (!list.finished) longest = Math.max(longest, await timeOf(undefined, 'sys/getpublickey'))
      await listing
      return longest
    }

    // Each figure is awaited before the next begins, so they don't slow each other. Lesson `first`
    // and pictures `first` to `first + 4` have the author as their Cid, and each run empties
    // another picture.
    return [
      await figure("a guest's home", 100, () =>
        timeOf(undefined, 'lesson/getlessons', { body: { usertree: lessonRoot, classify: -1 } }),
      ),
      await figure("a lesson's pages", 20, () => timeOf(author, 'lesson/getitems', { body: { lid: first, pid: 0 } })),
      await figure('emptying a picture', 20, (n) => timeOf(author, 'pic/deletepicture', { body: { id: first + n } })),
      await figure("others' longest wait while the administrator lists them all", 100, waitDuringList),
    ]
  })
