/*
 * Turns touches on a pane into page turns and full screen, and holds back hasty second taps. The
 * touch handlers share the fingers' first and latest positions: a start sets both, moves update
 * the latest, and when the last finger lifts the two are compared. One finger may turn the page,
 * two may switch full screen.
 */
import { common } from '../core/common'
import { toggleFullscreen } from '../core/device/fullscreen'
import { haveOpendialog, setActivePane } from '../core/rootWindow'
import type { Reader } from './engine/types'
import { reading } from './engine/reading'
import { fullscreenBy, near, turnBy } from './touch'

const pointsOf = ({ touches }: TouchEvent) => [...touches].map(({ clientX, clientY }) => ({ clientX, clientY }))

/** One finger turns the page, two make the window full or leave it so. */
export function gestures(reader: Reader) {
  let from: ReturnType<typeof pointsOf> = []
  let to = from
  let scrolled = 0

  async function swipe(target: Node) {
    const turn = turnBy(from[0]!, to[0]!)
    const end = document.elementFromPoint(to[0]!.clientX, to[0]!.clientY)
    // A swipe that ends outside `target`, or outside the window where elementFromPoint gives null,
    // turns nothing.
    if (!turn || reading.lesson?.Hidenav || !target.contains(end)) return
    await setActivePane(reader.state.pane)
    if (turn === 'next') reader.forword1()
    else reader.back1()
  }

  function pinch() {
    const wish = fullscreenBy(from, to)
    if (wish === 'toggle' || (wish === 'enter' && !common.isFullscreen) || (wish === 'leave' && common.isFullscreen))
      void toggleFullscreen()
  }

  let last: MouseEvent | undefined
  /** Small fingers often tap twice. The second tap says nothing new, and must not end what the first has begun. */
  function calm(event: MouseEvent) {
    const isSecond = event.detail > 1 || (event as PointerEvent).pointerType === 'touch'
    if (last && isSecond && event.timeStamp - last.timeStamp < 400 && near(event, last, 40)) event.stopPropagation()
    // Stopped clicks count too: of touch taps on one spot at 0, 300 and 600 ms only the first gets
    // through.
    last = event
  }

  return {
    calm,
    touchstart(event: TouchEvent) {
      from = to = pointsOf(event)
      scrolled = (event.currentTarget as Element).scrollTop
    },
    touchmove(event: TouchEvent) {
      // When one of two fingers lifts first, the other's moves are ignored, so the pinch keeps its
      // last two-finger positions.
      if (event.touches.length !== from.length) return
      to = pointsOf(event)
      // Browsers scroll by one finger only.
      const way = from.reduce((sum, { clientY }, i) => sum + clientY - to[i]!.clientY, 0) / from.length
      // Counted from the start of the touch: fingers now 30 and 50 pixels higher give `scrolled` +
      // 40.
      if (from.length > 1) (event.currentTarget as Element).scrollTop = scrolled + way
    },
    touchend(event: TouchEvent) {
      if (event.touches.length || haveOpendialog() || common.hand) return
      if (from.length === 1) void swipe((event.currentTarget as Node).parentNode!)
      if (from.length === 2) pinch()
    },
  }
}
