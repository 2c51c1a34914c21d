import { readdir } from 'node:fs/promises'
import { chiefAdminID, plainName, roles } from '../../records/user'
import type { ServerContext } from '../db/context'
import { hashPassword, randomPassword } from '../accounts/password'
import { createAccount } from '../accounts/users'
import type { Caller } from '../http/endpoint'
import { fillReferences } from '../media/records'
import beforeLedger from './beforeLedger.json' with { type: 'json' }
import { autrees, pictrees } from './folders'
import { Ledger } from './ledger'
import { seedLessons } from './lessons'
import { generatedMedia } from './media'
import { seedRows } from './rows'
import { noteSpokenSounds } from './spokenBefore'
import { syss } from './sys'

/*
 * First data are added at every start, each piece once in a store's life. For a new row, picture, sound or sample lesson,
 * add it to its list in `sys.ts`, `folders.ts`, `lessons.ts` or `content.ts`. Anything else is a step.
 */

/** Work that runs once in every store, old or new, in this order. A step's name must never change. */
const steps: Record<string, (context: ServerContext, administrator: Caller) => unknown> = {
  // Earlier versions let an element have children, which outlived their lesson.
  removeOrphanedItems(context) {
    const orphans = 'SELECT ID FROM item WHERE Lid NOT IN (SELECT ID FROM lesson)'
    context.tables.items.remove(context.store.db.prepare(orphans).pluck().all() as number[])
  },
  fillReferences,
  // Earlier versions brought the sounds of deleted sample lessons back.
  async removeUnusedSounds({ store }) {
    store.releaseFiles(await readdir(generatedMedia))
  },
  // Earlier versions took login names with invisible characters.
  cleanLoginNames({ tables: { users } }) {
    for (const { ID, Username } of users.where({}))
      if (!users.ids({ Username: plainName(Username) }).length) users.update(ID, { Username: plainName(Username) })
  },
  // Earlier versions didn't note when a device was used last.
  noteDevicesUsed({ store }) {
    store.db.exec(`UPDATE device SET Used = date('now') WHERE Used IS NULL`)
  },
  noteSpokenSounds,
}

/** IDs up to this one are kept free in the system table, for the directories that the code knows by number. */
const maxFixedID = 1000

/**
 * Adds the first data that the store has never had. In an empty store it also creates the administrator and returns his
 * password, which is stored only as a hash. It is one transaction, so an interrupted start begins anew.
 */
export async function firstStart(context: ServerContext): Promise<string | undefined> {
  const { store, tables } = context
  const administrator = { ID: chiefAdminID, Role: roles.administrator, device: 0 }
  const password = tables.users.get(chiefAdminID) ? undefined : randomPassword()
  const ledger = new Ledger(store)
  store.db.exec('BEGIN IMMEDIATE')
  try {
    if (password) {
      const Password = await hashPassword(password)
      createAccount(context, { username: 'admin', realname: '管理员' }, { ID: chiefAdminID, Role: roles.administrator, Password })
      // Automatic IDs continue above the highest one that was ever used.
      tables.syss.remove([tables.syss.insert({ ID: maxFixedID })])
    } else if (ledger.isEmpty) noteEarlierData(context, ledger)
    seedRows(ledger, tables.syss, syss)
    seedRows(ledger, tables.pictrees, pictrees)
    seedRows(ledger, tables.autrees, autrees)
    await seedLessons({ ...context, usesReserve: true }, administrator, ledger)
    for (const [name, step] of Object.entries(steps)) if (ledger.claim(`step/${name}`)) await step(context, administrator)
    store.db.exec('COMMIT')
  } catch (error) {
    store.db.exec('ROLLBACK')
    throw error
  }
  return password
}

/**
 * A store from before the ledger received what `beforeLedger.json` lists, except for the contents of directories that
 * it lacks. That file never changes.
 */
function noteEarlierData({ tables }: ServerContext, ledger: Ledger) {
  for (const [parentKey, titles] of Object.entries(beforeLedger)) {
    const directory = /^(?:sys|sound)\/(\d+)/.exec(parentKey)?.[1]
    if (directory && !tables.syss.get(Number(directory))) continue
    for (const title of titles.split('|')) ledger.note(`${parentKey}/${title}`)
  }
}
