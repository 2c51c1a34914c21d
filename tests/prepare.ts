import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createApp } from '../server/app'
import { ask, type Credentials } from '../server/ask'
import { firstStart } from '../server/first'
import { sealed } from '../server/tryout'

/** Makes one first start with an account of every role; each test's server begins with a copy of it. */
export default async function prepare() {
  const folder = mkdtempSync(join(tmpdir(), 'qelvo-first-'))
  const { app, house } = createApp({ folder, client: folder })
  const password = (await firstStart(house))!
  const address = await app.listen({ port: 0, host: '127.0.0.1' })
  const key = await ask(address, undefined, 'sys/getpublickey')

  const signIn = (username: string, secret: string) =>
    ask(address, undefined, 'user/login', { body: { username, password: sealed(key, secret) } })
  async function account(maker: Credentials, username: string, realname: string) {
    const { id } = await ask(address, maker, 'user/insertuser', { body: { username, realname } })
    await ask(address, maker, 'user/updatepassword', { body: { id, password: sealed(key, username) } })
    return signIn(username, username)
  }

  const administrator = await signIn('admin', password)
  const author = await account(administrator, 'author', '王老师')
  const student = await account(author, 'student', '小明')
  await app.close()
  writeFileSync(join(folder, 'people.json'), JSON.stringify({ administrator, author, student }))
  process.env.PREPARED = folder
  return () => rmSync(folder, { recursive: true })
}
