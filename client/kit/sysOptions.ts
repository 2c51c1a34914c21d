import { shallowReactive } from 'vue'
import { getValueSysList } from '../core/api/sys'
import type { Option } from './fields'

const lists = new Map<number, Option[]>()

async function fill(node: number, options: Option[]) {
  try {
    const rows = await getValueSysList(node)
    options.push(...rows.map(({ Title, Vstring, Vinteger }) => ({ Title, value: Vstring || Vinteger })))
  } catch {
    lists.delete(node) // the next form tries again
  }
}

/**
 * A list of the system table as choices, such as 39, the fonts. It is read once in a run and empty until it is there.
 * Records keep the row's text, or where it has none its number.
 */
export function sysOptions(node: number): readonly Option[] {
  const known = lists.get(node)
  if (known) return known
  const options: Option[] = shallowReactive([])
  lists.set(node, options)
  void fill(node, options)
  return options
}
