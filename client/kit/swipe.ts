import { onBeforeUnmount, onMounted } from 'vue'
import { haveOpendialog } from '../core/rootWindow'

/** The minimum length of a swipe, and the strips at the top and left edge where swipes are ignored. */
const [minSwipePixels, edgePixels] = [200, 100]

type Point = Pick<Touch, 'pageX' | 'pageY'>

/** Returns the pages that a swipe turns: 1, -1 or 0. */
export function swipeDirection(from: Point, to: Point, atLeftEdge = false): number {
  const distance = from.pageX - to.pageX
  const atEdge = [from, to].some(({ pageX, pageY }) => (!atLeftEdge && pageX < edgePixels) || pageY < edgePixels)
  return atEdge || Math.abs(distance) <= minSwipePixels ? 0 : Math.sign(distance)
}

/** Returns whether a swipe that begins on the element scrolls something sideways, such as a wide table. */
const scrollsSideways = (element: Element | null): boolean =>
  !!element &&
  ((element.scrollWidth > element.clientWidth && /auto|scroll/.test(getComputedStyle(element).overflowX)) ||
    scrollsSideways(element.parentElement))

/** Swiping anywhere in the window turns the pages of a list, unless a dialog is open. `atLeftEdge` counts swipes in the left strip too. */
export function useSwipe(list: { currentPage: number }, atLeftEdge = false) {
  let from: Point | undefined

  function dotouchstart({ touches, target }: TouchEvent) {
    from = haveOpendialog() || scrollsSideways(target as Element) ? undefined : touches[0]
  }
  function dotouchend({ changedTouches }: TouchEvent) {
    const pages = from && !haveOpendialog() ? swipeDirection(from, changedTouches[0]!, atLeftEdge) : 0
    if (pages) list.currentPage += pages
  }
  onMounted(() => {
    window.addEventListener('touchstart', dotouchstart, { passive: true })
    window.addEventListener('touchend', dotouchend)
  })
  onBeforeUnmount(() => {
    window.removeEventListener('touchstart', dotouchstart)
    window.removeEventListener('touchend', dotouchend)
  })
}
