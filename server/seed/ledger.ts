import type { Store } from '../db/store'

/**
 * The keys of all first data that this store has ever received. What has a key here is never added again, so whatever an
 * administrator changed or deleted stays that way.
 */
export class Ledger {
  constructor(private readonly store: Store) {
    store.db.exec('CREATE TABLE IF NOT EXISTS seeded (Key TEXT PRIMARY KEY, Record INTEGER)')
  }

  has(key: string) {
    return this.recordID(key) !== undefined
  }

  /** Returns the ID of the record that was added under a key: 0 if it was not noted, undefined for a new key. */
  recordID(key: string) {
    return this.store.db.prepare('SELECT Record FROM seeded WHERE Key = ?').pluck().get(key) as number | undefined
  }

  note(key: string, recordID = 0) {
    this.store.db.prepare('INSERT OR REPLACE INTO seeded VALUES (?, ?)').run(key, recordID)
  }

  /** Notes a key and returns whether it is new, in which case the caller adds its data in the same transaction. */
  claim(key: string) {
    const isNew = !this.has(key)
    if (isNew) this.note(key)
    return isNew
  }
}
