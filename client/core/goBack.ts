import type { RouteLocationRaw, Router } from 'vue-router'

/**
 * Returns to the screen that opened this one, which leaves the history too: the back key of a phone would lead into the same
 * lesson again.
 */
export const goBack = (router: Router, opener: RouteLocationRaw) =>
  history.state?.back === router.resolve(opener).fullPath ? router.back() : router.replace(opener)
