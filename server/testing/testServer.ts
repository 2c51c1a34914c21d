import { constants, publicEncrypt } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { roles, type User } from '../../records/user'
import { createApp } from '../app'
import { callApi, type Credentials, type ApiRequest } from './callApi'
import { signIn } from '../http/credentials'
import type { Person } from './rights'

/** Encrypts a password as browsers do. */
export const encryptPassword = (publicKey: string, password: string) =>
  publicEncrypt({ key: publicKey, padding: constants.RSA_PKCS1_PADDING }, Buffer.from(password)).toString('base64')

/** Returns helpers that sign in at a running server and create accounts whose passwords are their login names. */
export async function accountHelpers(address: string) {
  const key = await callApi(address, undefined, 'sys/getpublickey')
  const signIn = (username: string, password: string): Promise<User> =>
    callApi(address, undefined, 'user/login', { body: { username, password: encryptPassword(key, password) } })
  async function account(maker: Credentials, username: string, realname: string) {
    const { id } = await callApi(address, maker, 'user/insertuser', { body: { username, realname } })
    await callApi(address, maker, 'user/updatepassword', { body: { id, password: encryptPassword(key, username) } })
    return signIn(username, username)
  }
  return { signIn, account }
}

/**
 * Starts a real server for tests, on a free port and in a folder of its own, with a person of every kind:
 * `await server.call(server.people.author, 'lesson/getlessons', { body: { title: '春' } })`.
 */
export async function startTestServer() {
  const folder = mkdtempSync(join(tmpdir(), 'qelvo-'))
  const { app, context, endpoints } = createApp({ folder, client: folder })
  const address = await app.listen({ port: 0, host: '127.0.0.1' })

  function person(Role: number, Pid = 0): Person & Credentials {
    const ID = context.tables.users.insert({ Role, Pid, Username: `user${Math.random()}`, Realname: '小明' })
    return { ID, Role, Pid, Token: signIn(context, ID) }
  }
  const administrator = person(roles.administrator)
  const author = person(roles.author)
  const stranger = person(roles.author)
  const people = {
    guest: { ID: 0, Role: roles.guest, Pid: 0 },
    administrator,
    author,
    /** of the author */
    student: person(roles.student, author.ID),
    stranger,
    strangerStudent: person(roles.student, stranger.ID),
  }
  return {
    address,
    context,
    endpoints,
    people,
    call: (who: Credentials | undefined, endpoint: string, request?: ApiRequest) => callApi(address, who, endpoint, request),
    async close() {
      await app.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
