import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createApp } from '../server/app'
import { callApi } from '../server/testing/callApi'
import { firstStart } from '../server/seed'
import { accountHelpers } from '../server/testing/testServer'

/** Seeds a data folder with an account of every role and no lessons. Each test's server starts from a copy of it. */
export default async function prepare() {
  const folder = mkdtempSync(join(tmpdir(), 'qelvo-first-'))
  const { app, context } = createApp({ folder, client: folder })
  const password = (await firstStart(context))!
  const address = await app.listen({ port: 0, host: '127.0.0.1' })
  const { signIn, account } = await accountHelpers(address)
  const administrator = await signIn('admin', password)
  const author = await account(administrator, 'author', '王老师')
  const student = await account(author, 'student', '小明')
  const withSamples = mkdtempSync(join(tmpdir(), 'qelvo-samples-'))
  cpSync(folder, withSamples, { recursive: true })

  // The sample lessons are deleted, so that each test sees only its own, unless it asks for them.
  const samples: { ID: number }[] = await callApi(address, administrator, 'lesson/getlessons')
  await callApi(address, administrator, 'lesson/deletelessons', { body: samples.map(({ ID }) => ID) })
  await app.close()
  writeFileSync(join(folder, 'people.json'), JSON.stringify({ administrator, author, student }))
  process.env.PREPARED = folder
  process.env.PREPARED_WITH_SAMPLES = withSamples
  return () => [folder, withSamples].forEach((each) => rmSync(each, { recursive: true }))
}
