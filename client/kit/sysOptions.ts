import { shallowReactive } from 'vue'
import { numberLists, type Sys } from '../../records/sys'
import { getValueSysList } from '../core/api/sys'
import type { Option } from './fields'

const lists = new Map<number, Option[]>()
/** Lists that could not be fetched. The next form that asks for one has it fetched again. */
const failed = new Set<number>()

/** The device keeps the last copy of each list, which is shown until the server answers, or in place of its answer. */
const keyOf = (node: number) => `Options${node}`

const optionOf = ({ Pid, Title, Vstring, Vinteger }: Sys): Option => ({
  Title,
  value: numberLists.includes(Pid) ? Vinteger : Vstring || Vinteger,
})

async function fill(node: number, options: Option[]) {
  try {
    options.splice(0, options.length, ...(await getValueSysList(node)).map(optionOf))
    localStorage.setItem(keyOf(node), JSON.stringify(options))
  } catch {
    failed.add(node)
  }
}

/**
 * Returns a list of the system table as reactive options, such as 39, the fonts. It is fetched once. On a new device it is
 * empty until then. An option's value is the row's text, or its number where it has no text.
 */
export function sysOptions(node: number): readonly Option[] {
  const known = lists.get(node)
  if (known && !failed.delete(node)) return known
  // A form calls this on every rendering, so after a failure it must get the same list again.
  const options: Option[] = known ?? shallowReactive(JSON.parse(localStorage.getItem(keyOf(node)) ?? '[]'))
  lists.set(node, options)
  void fill(node, options)
  return options
}

/** Fetches the known lists anew, after the system table was edited. */
export const reloadSysOptions = () => Promise.all([...lists].map(([node, options]) => fill(node, options)))
