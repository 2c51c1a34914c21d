import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createApp } from '../server/app'
import type { ServerContext } from '../server/db/context'
import { signIn } from '../server/http/credentials'
import { firstStart } from '../server/seed'
import { spawnServer } from '../server/testing/spawnServer'

export type Server = Awaited<ReturnType<typeof spawnServer>> & { folder: string }

/** Returns the credentials of a user, without the slow check of a password. */
export const signedIn = (context: ServerContext, ID: number) => ({ ID, Token: signIn(context, ID) })

/** Fills a new store directly, which is faster than by requests, and measures a server that runs on it. */
export async function withOwnServer<Data, Result>(
  fill: (context: ServerContext) => Data,
  measure: (server: Server, data: Data) => Promise<Result>,
) {
  const folder = mkdtempSync(join(tmpdir(), 'qelvo-'))
  let server
  try {
    const { app, context } = createApp({ folder })
    await firstStart(context)
    const data = context.store.transaction(() => fill(context))
    await app.close()
    server = await spawnServer(folder)
    return await measure({ ...server, folder }, data)
  } finally {
    await server?.stop('SIGKILL')
    rmSync(folder, { recursive: true })
  }
}
