import { onBeforeUnmount, onMounted } from 'vue'
import { haveOpendialog } from '../core/rootWindow'

/** Pixels: what a finger must travel, and the strips at the top and left edge that belong to the window. */
const [travel, edge] = [200, 100]

type Point = Pick<Touch, 'pageX' | 'pageY'>

/** The pages that a swipe turns: one on, one back or none. */
export function turned(from: Point, to: Point): number {
  const way = from.pageX - to.pageX
  const atEdge = [from, to].some(({ pageX, pageY }) => pageX < edge || pageY < edge)
  return atEdge || Math.abs(way) <= travel ? 0 : Math.sign(way)
}

/** Swiping anywhere in the window turns the pages of a list, unless a dialog is open. */
export function useSwipe(list: { currentPage: number }) {
  let from: Point | undefined

  function dotouchstart({ touches }: TouchEvent) {
    from = haveOpendialog() ? undefined : touches[0]
  }
  function dotouchend({ changedTouches }: TouchEvent) {
    const pages = from && !haveOpendialog() ? turned(from, changedTouches[0]!) : 0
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
