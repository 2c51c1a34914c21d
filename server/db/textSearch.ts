import type { Database } from 'better-sqlite3'
import { contains } from '../../records/search'

/** Nobody types more of what he looks for, and each further letter costs time with every long text. */
const maxLength = 50

/** SQLite's own `lower` knows only A to Z. It is fast, and enough for Chinese and English. */
function isFolded(typed: string) {
  const others = typed.replace(/[a-z]/gi, '')
  return others.toLowerCase() === others.toUpperCase()
}

/** Defines the SQL function for what SQLite's own can't compare. */
export const defineContains = (db: Database) =>
  db.function('contains', { deterministic: true }, (text, typed) => Number(contains(String(text ?? ''), String(typed))))

/** Returns the SQL condition that a column contains what was typed, by the rule of `contains`, and the value of its parameter. */
export function containing(column: string, parameter: string, typed: string): [condition: string, value: string] {
  const part = [...typed.trim()].slice(0, maxLength).join('')
  return isFolded(part)
    ? [`instr(lower(${column}), ${parameter})`, part.toLowerCase()]
    : [`contains(${column}, ${parameter})`, part]
}
