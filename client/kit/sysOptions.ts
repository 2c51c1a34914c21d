import { shallowReactive } from 'vue'
import { getValueSysList } from '../core/api/sys'
import type { Option } from './fields'

const lists = new Map<number, Option[]>()

/** The device keeps the last copy of each list, for lesson files that are edited without the server. */
async function fill(node: number, options: Option[]) {
  const key = `Options${node}`
  try {
    const rows = await getValueSysList(node)
    options.push(...rows.map(({ Title, Vstring, Vinteger }) => ({ Title, value: Vstring || Vinteger })))
    localStorage.setItem(key, JSON.stringify(options))
  } catch {
    if (!options.length) options.push(...JSON.parse(localStorage.getItem(key) ?? '[]'))
    lists.delete(node) // the next form tries again
  }
}

/**
 * Returns a list of the system table as reactive options, such as 39, the fonts. It is fetched once and is empty until
 * then. An option's value is the row's text, or its number where it has no text.
 */
export function sysOptions(node: number): readonly Option[] {
  const known = lists.get(node)
  if (known) return known
  const options: Option[] = shallowReactive([])
  lists.set(node, options)
  void fill(node, options)
  return options
}
