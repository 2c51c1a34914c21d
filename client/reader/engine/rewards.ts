import type { Item0 } from '../../../records/item0'

interface Rewards {
  /** the page has its star */
  earned: boolean
  /** it was earned on this visit, and its effects run */
  running: boolean
  /** seconds since */
  starEffect: number
  /** stars of the whole lesson */
  stars: number
  /** ticks of two seconds since the page was entered or a star earned */
  medalEffect: number
}

/** A star above 0 comes that many seconds, less one, after it is earned; below 0 it stands there until then. */
export function starShown({ Star, Effect }: Pick<Item0, 'Star' | 'Effect'>, { earned, running, starEffect: t }: Rewards) {
  const stays = Number(Effect)
  if (Star > 0) {
    if (!earned) return false
    if (!stays) return Star === 1 || (running && t >= Star - 1)
    return running && t >= Star - 1 && t < Star - 1 + stays
  }
  return Star < 0 && (!earned || (stays > 0 && (!running || t < stays)))
}

/** A medal above 0 comes with that many stars; below 0 it stands there until then. */
export function medalShown({ Medal, Effect }: Pick<Item0, 'Medal' | 'Effect'>, { stars, medalEffect }: Rewards) {
  const stays = Number(Effect)
  if (Medal > 0) return stars >= Medal && (!stays || medalEffect < stays)
  return Medal < 0 && (stars < -Medal || (stays > 0 && medalEffect < stays))
}
