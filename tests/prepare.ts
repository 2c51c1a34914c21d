import { execSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { isOutdated } from '../scripts/changes.js'
import { built, sources } from '../scripts/client.js'
import { createApp } from '../server/app'
import { mediaFolder } from '../server/media/files'
import { callApi } from '../server/testing/callApi'
import { firstStart } from '../server/seed'
import { accountHelpers } from '../server/testing/testServer'

/** The data folders that the last run made. Filling them takes longer than most tests. */
const kept = 'node_modules/.cache/browser-tests'
const storeSources = ['server', 'records', 'tests/prepare.ts', 'node_modules/.package-lock.json']

/** Fills a data folder with an account of every role and no lessons, and another one that has the sample lessons too. */
async function fill(folder: string, withSamples: string) {
  const { app, context } = createApp({ folder, client: folder })
  const password = (await firstStart(context))!
  const address = await app.listen({ port: 0, host: '127.0.0.1' })
  const { signIn, account } = await accountHelpers(address)
  const administrator = await signIn('admin', password)
  const author = await account(administrator, 'author', '王老师')
  const student = await account(author, 'student', '小明')
  cpSync(folder, withSamples, { recursive: true })

  // The sample lessons are deleted, so that each test sees only its own, unless it asks for them.
  const samples: { ID: number }[] = await callApi(address, administrator, 'lesson/getlessons')
  await callApi(address, administrator, 'lesson/deletelessons', { body: samples.map(({ ID }) => ID) })
  // Their files go in the background, and a copy of the folder would stumble over one that goes just then.
  while (readdirSync(mediaFolder(folder)).length > context.store.allNamedFiles().size) await setTimeout(20)
  await app.close()
  writeFileSync(join(folder, 'people.json'), JSON.stringify({ administrator, author, student }))
}

/**
 * Builds the client and fills the data folders, if their sources have changed since the last run. Each test's server starts from
 * a copy of one of these folders.
 */
export default async function prepare() {
  if (!process.env.DIST && isOutdated(join(built, 'index.html'), sources))
    execSync('npx --no-install vite build --logLevel warn', { stdio: 'inherit' })

  const run = mkdtempSync(join(tmpdir(), 'qelvo-first-'))
  const [folder, withSamples] = [join(run, 'first'), join(run, 'samples')]
  if (isOutdated(join(kept, 'first/people.json'), storeSources)) {
    mkdirSync(folder)
    await fill(folder, withSamples)
    rmSync(kept, { recursive: true, force: true })
    cpSync(run, kept, { recursive: true })
  } else cpSync(kept, run, { recursive: true })
  process.env.PREPARED = folder
  process.env.PREPARED_WITH_SAMPLES = withSamples
  return () => rmSync(run, { recursive: true })
}
