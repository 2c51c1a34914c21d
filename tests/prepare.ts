import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createApp } from '../server/app'
import { ask } from '../server/ask'
import { firstStart } from '../server/first'
import { openOffice } from '../server/tryout'

/** Makes one first start with an account of every role and no lessons; each test's server begins with a copy of it. */
export default async function prepare() {
  const folder = mkdtempSync(join(tmpdir(), 'qelvo-first-'))
  const { app, house } = createApp({ folder, client: folder })
  const password = (await firstStart(house))!
  const address = await app.listen({ port: 0, host: '127.0.0.1' })
  const { signIn, account } = await openOffice(address)
  const administrator = await signIn('admin', password)
  // Tests make the lessons that they need, and find no others.
  const samples: { ID: number }[] = await ask(address, administrator, 'lesson/getlessons')
  await ask(address, administrator, 'lesson/deletelessons', { body: samples.map(({ ID }) => ID) })

  const author = await account(administrator, 'author', '王老师')
  const student = await account(author, 'student', '小明')
  await app.close()
  writeFileSync(join(folder, 'people.json'), JSON.stringify({ administrator, author, student }))
  process.env.PREPARED = folder
  return () => rmSync(folder, { recursive: true })
}
