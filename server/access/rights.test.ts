import { afterAll, expect, test } from 'vitest'
import { endpointNames } from '../../records/endpoints'
import type { Person, Reach, Rights } from '../testing/rights'
import { startTestServer } from '../testing/testServer'

const tables = import.meta.glob<Rights>('../**/*.rights.ts', { eager: true, import: 'default' })
const rights: Rights = Object.assign({}, ...Object.values(tables))
const server = await startTestServer()
afterAll(server.close)

const { guest, student, author, administrator, stranger, strangerStudent } = server.people
const reaches = (reach: Reach, who: Person, owner: Person) =>
  reach === 'all' ||
  (reach !== 'no' && owner.ID === who.ID) ||
  (reach === 'family' && owner.Pid === who.ID) ||
  (reach === 'parent' && owner.ID === who.Pid)

/** An empty list tells nobody whether he may read it. */
const hint = (reply: unknown) =>
  Array.isArray(reply) && !reply.length ? ' (a line for a list has to create a record that is listed)' : ''

test('every endpoint has its handler and its line', () => {
  expect(Object.keys(server.endpoints).toSorted()).toEqual(endpointNames.toSorted())
  expect(Object.keys(rights).toSorted()).toEqual(endpointNames.toSorted())
})

test.for(Object.entries(rights))('%s', async ([endpoint, [asGuest, asStudent, asAuthor, asAdministrator, request]]) => {
  const { db } = server.context.store
  const changes = () => db.prepare('SELECT total_changes()').pluck().get()
  const wrong: string[] = []
  for (const [who, name, reach] of [
    [guest, 'guest', asGuest],
    [student, 'student', asStudent],
    [author, 'author', asAuthor],
    [administrator, 'administrator', asAdministrator],
  ] as const) {
    // A request that has nothing to do with anybody's records is tried once.
    const owners = request?.length ? { student, author, administrator, stranger, strangerStudent } : { stranger }
    for (const [whose, owner] of Object.entries(owners)) {
      db.exec('BEGIN')
      const { expectedRefusal, ...apiRequest } = request?.({ context: server.context, owner }) ?? {}
      const before = changes()
      const reply = await server.call(who, endpoint, apiRequest)
      const changed = changes() !== before
      db.exec('ROLLBACK')
      const allowed =
        reply?.code === undefined ? reply !== '' && reply?.length !== 0 : reply.code === 0 || reply.msg === expectedRefusal
      const expected = reaches(reach, who, owner)
      if (allowed !== expected || (!expected && changed))
        wrong.push(`${name} on a record of ${whose}: ${JSON.stringify(reply)}${changed ? ', changed' : ''}${hint(reply)}`)
    }
  }
  expect(wrong).toEqual([])
})
