import { common } from '../core/common'
import { toggleFullscreen } from '../core/fullscreen'
import { haveOpendialog, setActivePane } from '../core/rootWindow'
import type { Reader } from './parts'
import { reading } from './reading'
import { fullscreenBy, turnBy } from './touch'

const pointsOf = ({ touches }: TouchEvent) => [...touches].map(({ clientX, clientY }) => ({ clientX, clientY }))

/** One finger turns the page, two make the window full or leave it so. Scrolling is the browser's own. */
export function gestures(reader: Reader) {
  let from: ReturnType<typeof pointsOf> = []
  let to = from

  async function swipe(target: Node) {
    const turn = turnBy(from[0]!, to[0]!)
    const end = document.elementFromPoint(to[0]!.clientX, to[0]!.clientY)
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

  return {
    touchstart: (event: TouchEvent) => (from = to = pointsOf(event)),
    touchmove(event: TouchEvent) {
      if (event.touches.length === from.length) to = pointsOf(event)
    },
    touchend(event: TouchEvent) {
      if (event.touches.length || haveOpendialog() || common.hand) return
      if (from.length === 1) void swipe(event.currentTarget as Node)
      if (from.length === 2) pinch()
    },
  }
}
