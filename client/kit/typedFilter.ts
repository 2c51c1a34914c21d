import { computed, ref } from 'vue'
import { contains } from '../../records/search'
import type { Option } from './fields'

/**
 * Filters a list of Element Plus by what is typed into it. Its own filter minds blanks, which the keyboards of phones add
 * behind a word.
 */
export function useTypedFilter(options: () => readonly Option[]) {
  const typed = ref('')
  const found = computed(() => options().filter(({ Title }) => contains(Title, typed.value)))
  const listeners = {
    filterMethod: (text: string) => void (typed.value = text),
    /** A closed list needs all its options, to find the title of its value. */
    onVisibleChange: (open: boolean) => void (open || (typed.value = '')),
  }
  return { found, listeners }
}
