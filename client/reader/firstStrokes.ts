import { ref } from 'vue'

type Point = [x: number, y: number]

/** A pointer that stays within so many pixels only taps. */
const tapPixels = 8
/** Strokes are as wide as the whiteboard's pen: this share of the area's shorter side. */
const widthShare = 1 / 24
/** The whiteboard enlarges the area up to so many times. */
const density = 3

/** Holds what is written on an area before its whiteboard is open, so that the first strokes aren't lost. */
export function useFirstStrokes(open: () => unknown) {
  const strokes = ref<Point[][]>([])
  let isDown = false

  function press({ isPrimary, button, pointerId, currentTarget, offsetX, offsetY }: PointerEvent) {
    if (!isPrimary || button) return
    ;(currentTarget as Element).setPointerCapture(pointerId)
    isDown = true
    strokes.value.push([[offsetX, offsetY]])
  }
  function move({ isPrimary, offsetX, offsetY }: PointerEvent) {
    if (isDown && isPrimary) strokes.value.at(-1)?.push([offsetX, offsetY])
  }
  /** A tap leaves no stroke; its click opens the whiteboard. A finger's stroke has no click. */
  function lift() {
    if (!isDown) return
    isDown = false
    const [[x0, y0] = [0, 0], ...rest] = strokes.value.at(-1) ?? []
    if (rest.some(([x, y]) => Math.hypot(x - x0, y - y0) > tapPixels)) open()
    else strokes.value.pop()
  }
  function cancel() {
    if (isDown) strokes.value.pop()
    isDown = false
  }

  const widthOn = ({ offsetWidth, offsetHeight }: HTMLElement) => Math.max(2, widthShare * Math.min(offsetWidth, offsetHeight))

  /** Returns the strokes as a picture of the area, '' for none, and forgets them. */
  function take(area: HTMLElement) {
    const taken = strokes.value
    strokes.value = []
    isDown = false
    if (!taken.length) return ''
    const canvas = document.createElement('canvas')
    Object.assign(canvas, { width: density * area.offsetWidth, height: density * area.offsetHeight })
    const context = canvas.getContext('2d')!
    context.scale(density, density)
    Object.assign(context, { lineWidth: widthOn(area), lineCap: 'round', lineJoin: 'round' })
    for (const points of taken) {
      context.beginPath()
      for (const [x, y] of points) context.lineTo(x, y)
      context.stroke()
    }
    return canvas.toDataURL()
  }

  return { strokes, press, move, lift, cancel, widthOn, take }
}
