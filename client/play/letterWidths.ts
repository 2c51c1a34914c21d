import { ref } from 'vue'

const letters = /[\0-\u024f]+/g
const measuredSize = 100

/** How often fonts have arrived. Letters have other widths in them, so that what was laid out before follows. */
const arrivals = ref(0)
const widths = new Map<string, number>()
let canvas: CanvasRenderingContext2D | undefined

function createCanvas() {
  document.fonts.addEventListener('loadingdone', () => {
    widths.clear()
    arrivals.value++
  })
  return document.createElement('canvas').getContext('2d')!
}

function measure(run: string, family: string) {
  const key = `${arrivals.value} ${family} ${run}`
  const known = widths.get(key)
  if (known !== undefined) return known
  canvas ??= createCanvas()
  canvas.font = `${measuredSize}px ${family}`
  const { width } = canvas.measureText(run)
  widths.set(key, width / measuredSize)
  return width / measuredSize
}

/** Returns a text's width in ems. Every Chinese character takes one, so that only letters and digits are measured. */
export function emsIn(family: string, text: string): number {
  const characters = [...text.replace(letters, '')].length
  return (text.match(letters) ?? []).reduce((sum, run) => sum + measure(run, family), characters)
}
