import { common, type PaneName } from '../core/common'
import { toggleFullscreen } from '../core/device/fullscreen'
import { haveOpendialog, setActivePane } from '../core/rootWindow'
import { isNear, pinchAction, swipeDirection } from './touch'

interface SwipeActions {
  /** Returns whether swipes turn pages at the moment; without it they always do. */
  enabled?(): boolean
  next(): void
  previous(): void
}

const doubleTap = { maxMilliseconds: 400, maxPixels: 40 }

/**
 * Returns a listener for clicks in the capture phase. Children often tap twice: it drops the second tap, which would stop
 * what the first one started. A button that is meant to be tapped quickly, such as 撤销, has the attribute `data-repeatable`.
 */
export function doubleTapFilter() {
  let lastClick: Pick<MouseEvent, 'timeStamp' | 'clientX' | 'clientY'> | undefined
  return (event: MouseEvent) => {
    const mayBeSecond = event.detail > 1 || (event as PointerEvent).pointerType === 'touch'
    const isClose =
      lastClick &&
      event.timeStamp - lastClick.timeStamp < doubleTap.maxMilliseconds &&
      isNear(event, lastClick, doubleTap.maxPixels)
    const isMeant = (event.target as Element).closest('[data-repeatable]')
    if (mayBeSecond && isClose && !isMeant) event.stopPropagation()
    lastClick = { timeStamp: event.timeStamp, clientX: event.clientX, clientY: event.clientY }
  }
}

const pointsOf = ({ touches }: TouchEvent) => [...touches].map(({ clientX, clientY }) => ({ clientX, clientY }))

/**
 * Returns the listeners for a player's scrolling element: a swipe turns the page, a pinch enters or leaves full screen.
 * `ignoreDoubleTap` listens to clicks in the capture phase.
 */
export function createGestures(pane: PaneName, { enabled = () => true, next, previous }: SwipeActions) {
  let from: ReturnType<typeof pointsOf> = []
  let to = from
  let startScroll = { left: 0, top: 0 }

  async function swipe(area: Node) {
    const direction = swipeDirection(from[0]!, to[0]!)
    const end = document.elementFromPoint(to[0]!.clientX, to[0]!.clientY)
    if (!direction || !enabled() || !area.contains(end)) return
    await setActivePane(pane)
    if (direction === 'next') next()
    else previous()
  }

  function pinch() {
    const action = pinchAction(from, to)
    if (action === 'toggle' || action === (common.isFullscreen ? 'leave' : 'enter')) void toggleFullscreen()
  }

  return {
    ignoreDoubleTap: doubleTapFilter(),
    touchstart(event: TouchEvent) {
      from = to = pointsOf(event)
      const { scrollLeft: left, scrollTop: top } = event.currentTarget as Element
      startScroll = { left, top }
    },
    touchmove(event: TouchEvent) {
      if (event.touches.length !== from.length) return
      to = pointsOf(event)
      // Browsers scroll by one finger only, so scrolling by several is done here.
      if (from.length < 2) return
      const distance = (axis: 'clientX' | 'clientY') =>
        from.reduce((sum, start, i) => sum + start[axis] - to[i]![axis], 0) / from.length
      const [left, top] = [startScroll.left + distance('clientX'), startScroll.top + distance('clientY')]
      ;(event.currentTarget as Element).scrollTo({ left, top, behavior: 'instant' })
    },
    touchend(event: TouchEvent) {
      if (event.touches.length || haveOpendialog() || common.hand) return
      // A swipe over a zoomed page scrolls it, and turns it only from its edge.
      const { scrollLeft, parentNode } = event.currentTarget as Element
      if (from.length === 1 && scrollLeft === startScroll.left) void swipe(parentNode!)
      if (from.length === 2) pinch()
    },
  }
}
