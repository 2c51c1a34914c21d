import { cpSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { type PlaywrightTestArgs, type PlaywrightWorkerArgs, type TestFixture, test as base } from '@playwright/test'
import type { User } from '../records/user'
import { createApp } from '../server/app'
import { callApi, type ApiRequest } from '../server/testing/callApi'

/** Accounts that are there from the start; the student is the author's. Their passwords are their login names. */
type People = Record<'administrator' | 'author' | 'student', User>
type Who = keyof People | User | undefined

interface Fixtures {
  /** `test.use({ withSamples: true })` gives the server the lessons that come with the system */
  withSamples: boolean
  /** the address of a server that this test has to itself */
  server: string
  people: People
  /** opens a screen as somebody who is signed in: `await signIn('author', '/#/lessonmgmt')` */
  signIn(who: keyof People | User, path?: string): Promise<void>
  /** calls an endpoint as somebody: `await post('author', 'lesson/insertlesson', { body: { title: '春' } })` */
  post(who: Who, endpoint: string, request?: ApiRequest): ReturnType<typeof callApi>
}

export const test = base.extend<Fixtures>({
  withSamples: [false, { option: true }],
  server: async ({ withSamples }, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'qelvo-'))
    cpSync(process.env[withSamples ? 'PREPARED_WITH_SAMPLES' : 'PREPARED']!, folder, { recursive: true })
    const { app } = createApp({ folder, client: resolve(process.env.DIST ?? 'dist') })
    await use(await app.listen({ port: 0, host: '127.0.0.1' }))
    await app.close()
    rmSync(folder, { recursive: true })
  },
  baseURL: ({ server }, use) => use(server),
  // oxlint-disable-next-line no-empty-pattern -- how Playwright is told that a fixture needs no other
  people: ({}, use) => use(JSON.parse(readFileSync(join(process.env.PREPARED!, 'people.json'), 'utf8'))),
  post: ({ server, people }, use) =>
    use((who, endpoint, request) => callApi(server, typeof who === 'string' ? people[who] : who, endpoint, request)),
  signIn: ({ page, people }, use) =>
    use(async (who, path = '/') => {
      // The session is in localStorage, which can only be written from a page of the same origin.
      await page.goto('/nothing')
      await page.evaluate(
        ({ ID, Token, Role, Realname }) => {
          for (const [key, value] of Object.entries({ ID, Token, Role, Realname })) localStorage.setItem(key, String(value))
        },
        typeof who === 'string' ? people[who] : who,
      )
      await page.goto(path)
    }),
})

const context: TestFixture<PlaywrightTestArgs['context'], PlaywrightWorkerArgs> = async ({ playwright }, use) => {
  const opened = await playwright.chromium.launchPersistentContext('')
  await use(opened)
  await opened.close()
}
/**
 * For tests of what is left on a device: `test.use(ordinaryProfile)`. Others run in a private window, which keeps its data in
 * memory, and has large values ready sooner.
 */
export const ordinaryProfile = { context }

export { expect } from '@playwright/test'
