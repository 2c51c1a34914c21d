import { type LocationQueryRaw, onBeforeRouteLeave, useRouter } from 'vue-router'

/**
 * For screens whose place stands in the address: a reload finds it again, and so does the way back from another screen.
 * Their routes say `stateInQuery`. Once a screen is being left its address stays: changing it would call that off.
 */
export function useQueryState() {
  const router = useRouter()
  let leaving = false
  onBeforeRouteLeave(() => void (leaving = true))
  return (query: LocationQueryRaw) => leaving || router.replace({ query })
}
