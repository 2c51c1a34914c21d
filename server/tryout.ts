import { constants, publicEncrypt } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createApp, type House } from './app'
import { signIn } from './credentials'
import { openKey } from './password'
import type { Person, Request } from './rights'

/** A password as browsers send it. */
export const sealed = ({ folder }: House, password: string) =>
  publicEncrypt({ key: openKey(folder).publicKey, padding: constants.RSA_PKCS1_PADDING }, Buffer.from(password)).toString(
    'base64',
  )

/**
 * A real server for tests, on a free port and in a folder of its own, with a person of every kind:
 * `await server.ask(server.people.author, 'lesson/getlessons', { body: { title: '春' } })`.
 */
export async function startTryout() {
  const folder = mkdtempSync(join(tmpdir(), 'qelvo-'))
  const { app, house, endpoints } = createApp({ folder, client: folder })
  const address = await app.listen({ port: 0, host: '127.0.0.1' })

  const person = (Role: number, Pid = 0): Person => ({
    ID: house.tables.users.insert({ role: Role, pid: Pid, username: `user${Math.random()}`, realname: '小明' }),
    Role,
    Pid,
  })
  const administrator = person(1)
  const author = person(2)
  const stranger = person(2)
  const people = {
    guest: { ID: 0, Role: 0, Pid: 0 },
    administrator,
    author,
    /** of the author */
    student: person(3, author.ID),
    stranger,
    strangerStudent: person(3, stranger.ID),
  }
  const tokens = new Map(Object.values(people).map(({ ID }) => [ID, ID ? signIn(house, ID) : '']))

  async function ask(who: Person, endpoint: string, { body, query = {}, form }: Request = {}) {
    const url = new URL(endpoint, address)
    for (const [key, value] of Object.entries(query)) url.searchParams.set(key, String(value))
    const headers: Record<string, string> = who.ID ? { Token: tokens.get(who.ID)!, ID: String(who.ID) } : {}
    if (form) {
      const data = new FormData()
      for (const [key, value] of Object.entries(form)) data.append(key, value instanceof Blob ? value : String(value))
      return answerOf(await fetch(url, { method: 'POST', headers, body: data }))
    }
    if (body !== undefined) headers['Content-Type'] = 'application/json'
    return answerOf(await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) }))
  }

  async function close() {
    await app.close()
    rmSync(folder, { recursive: true, force: true })
  }
  return { address, app, house, endpoints, people, ask, close }
}

// oxlint-disable-next-line no-explicit-any -- every endpoint answers its own shape
async function answerOf(response: Response): Promise<any> {
  const text = await response.text()
  return response.headers.get('content-type')?.startsWith('application/json') ? JSON.parse(text) : text
}
