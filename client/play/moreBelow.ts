import { type Ref, ref, watch, watchPostEffect } from 'vue'

/**
 * What can be seen on a page: its texts, pictures, answers and places to write, and what the designer offers there. Behind a
 * question the page's picture is paper.
 */
const parts = '.page-background > :not(.growing *), .element-media, .element-text, .grid-cell, .hand-area, .missing-part'
/** Behind other things a picture that is wider than high is a backdrop, whose end tells nothing. A higher one is a page of paper. */
const isBackdrop = ({ width, height }: DOMRect) => width > height
/** What may be hidden: so many pixels of the page, and this share of a text or a picture. */
const tolerance = { page: 8, part: 0.15 }

/** Returns the boxes of all that can be seen on the page in a scroller. */
export const boxesIn = (scroller: HTMLElement) =>
  Array.from(scroller.querySelectorAll(parts), (part) => part.getBoundingClientRect())

/** Returns whether something of the page lies below the window's edge. The navigation may lie over the page, and hides it too. */
function hasMoreBelow(scroller: HTMLElement) {
  const { scrollTop, clientHeight, scrollHeight } = scroller
  if (scrollTop + clientHeight >= scrollHeight - tolerance.page) return false
  const navigation = scroller.parentElement!.querySelector('.page-navigation')
  const edge = Math.min(scroller.getBoundingClientRect().bottom, navigation?.getBoundingClientRect().top ?? Infinity)
  const boxes = boxesIn(scroller)
  const isHigh = ({ height }: DOMRect) => height > clientHeight
  const isAlone = boxes.every(isHigh)
  return boxes.some((box) => {
    const hidden = box.bottom - edge
    return isHigh(box) ? (isAlone || !isBackdrop(box)) && hidden > tolerance.page : hidden > tolerance.part * box.height
  })
}

/** Follows whether a page goes on below the window's edge. `shown` names what is shown, and how large. */
export function useMoreBelow(scroller: Readonly<Ref<HTMLElement | null>>, shown: () => unknown) {
  const isMore = ref(false)
  const measure = () => void (isMore.value = !!scroller.value && hasMoreBelow(scroller.value))
  watchPostEffect((onCleanup) => {
    const box = scroller.value
    if (!box) return
    const observer = new ResizeObserver(measure)
    observer.observe(box)
    box.addEventListener('scroll', measure, { passive: true })
    onCleanup(() => {
      observer.disconnect()
      box.removeEventListener('scroll', measure)
    })
  })
  watch(shown, measure, { flush: 'post' })
  return {
    isMore,
    scrollOn: () => scroller.value!.scrollBy({ top: 0.7 * scroller.value!.clientHeight, behavior: 'smooth' }),
  }
}
