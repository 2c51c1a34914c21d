import { onBeforeUnmount, onMounted } from 'vue'
import { haveOpendialog } from '../core/rootWindow'

/** Pixels: what a finger must travel, and the strips at the top and left edge that belong to the window. */
const [travel, edge] = [200, 100]

type Point = Pick<Touch, 'pageX' | 'pageY'>
const counts = ({ pageX, pageY }: Point) => pageX >= edge && pageY >= edge && !haveOpendialog()

/** Swiping anywhere in the window turns the pages of a list. */
export function useSwipe(list: { currentPage: number }) {
  let from: Point | undefined

  function dotouchstart({ touches }: TouchEvent) {
    from = touches[0] && counts(touches[0]) ? touches[0] : undefined
  }
  function dotouchend({ changedTouches }: TouchEvent) {
    const to = changedTouches[0]
    if (!from || !to || !counts(to)) return
    const way = to.pageX - from.pageX
    if (Math.abs(way) > travel) list.currentPage -= Math.sign(way)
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
