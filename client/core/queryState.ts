import { type LocationQueryRaw, onBeforeRouteLeave, useRouter } from 'vue-router'

/**
 * Returns a function that stores a screen's state in the URL query, so that it survives a reload and going back. The
 * screen's route sets `stateInQuery`. The function does nothing while the screen is being left, as it would cancel that
 * navigation.
 */
export function useQueryState() {
  const router = useRouter()
  let leaving = false
  onBeforeRouteLeave(() => void (leaving = true))
  return (query: LocationQueryRaw) => leaving || router.replace({ query })
}
