import type { Item0 } from '../../../records/item0'

interface Rewards {
  /** the page has its star */
  earned: boolean
  /** it was earned on this visit, and its effects run */
  running: boolean
  /** seconds since the star */
  starEffect: number
  /** stars of the whole lesson */
  stars: number
  /** ticks of two seconds since the page was entered or a star earned */
  medalEffect: number
}

/** An element with `Star` above 0 appears `Star - 1` seconds after the page's star; one below 0 is visible until the star. */
export function isStarVisible({ Star, Effect }: Pick<Item0, 'Star' | 'Effect'>, { earned, running, starEffect: t }: Rewards) {
  const duration = Number(Effect)
  if (Star > 0) {
    if (!earned) return false
    if (!duration) return Star === 1 || (running && t >= Star - 1)
    return running && t >= Star - 1 && t < Star - 1 + duration
  }
  return Star < 0 && (!earned || (duration > 0 && (!running || t < duration)))
}

/** An element with `Medal` above 0 appears at that many stars; one below 0 is visible until then. */
export function isMedalVisible({ Medal, Effect }: Pick<Item0, 'Medal' | 'Effect'>, { stars, medalEffect }: Rewards) {
  const duration = Number(Effect)
  if (Medal > 0) return stars >= Medal && (!duration || medalEffect < duration)
  return Medal < 0 && (stars < -Medal || (duration > 0 && medalEffect < duration))
}
