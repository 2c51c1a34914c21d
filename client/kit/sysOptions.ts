import { shallowReactive } from 'vue'
import { numberLists, type Sys } from '../../records/sys'
import { getValueSysList } from '../core/api/sys'
import type { Option } from './fields'

const lists = new Map<number, Option[]>()

/** The device keeps the last copy of each list, for lesson files that are edited without the server. */
const optionOf = ({ Pid, Title, Vstring, Vinteger }: Sys): Option => ({
  Title,
  value: numberLists.includes(Pid) ? Vinteger : Vstring || Vinteger,
})

async function fill(node: number, options: Option[]) {
  const key = `Options${node}`
  try {
    options.splice(0, options.length, ...(await getValueSysList(node)).map(optionOf))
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

/** Fetches the known lists anew, after the system table was edited. */
export const reloadSysOptions = () => Promise.all([...lists].map(([node, options]) => fill(node, options)))
