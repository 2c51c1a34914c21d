import type { Item } from '../../records/item'
import { loadPicture } from '../ink/pictures'
import { reading } from './engine/reading'

/** A drawing of this width, in pixels, shows well enough where it begins. */
const sampleWidth = 200

/** Returns how far below its upper edge a drawing begins, as a fraction of its width. */
async function topOfInk(drawing: string) {
  const picture = await loadPicture(drawing)
  const height = Math.ceil((sampleWidth * picture.height) / picture.width)
  const context = new OffscreenCanvas(sampleWidth, height).getContext('2d')!
  context.drawImage(picture, 0, 0, sampleWidth, height)
  const { data } = context.getImageData(0, 0, sampleWidth, height)
  const first = data.findIndex((value, i) => i % 4 === 3 && value > 0)
  return Math.floor(first / 4 / sampleWidth) / sampleWidth
}

/** Scrolls a page to the first thing that was written or drawn on it. `view` is the root element of `ShowLesson9`. */
export async function scrollToInk(view: Element, { ID }: Item) {
  const scroller = view.querySelector('.scroller')!
  const sheet = view.querySelector('.page-sheet')!.getBoundingClientRect()
  const areas = reading.result.flatMap(({ id }) => view.querySelector(`[data-hand="${id}"] > .hand-area`) ?? [])
  const tops = areas.map((area) => area.getBoundingClientRect().top)
  const drawing = reading.handpic[ID]
  if (drawing) tops.push(sheet.top + (await topOfInk(drawing)) * sheet.width)
  const fromTop = Math.min(...tops) - scroller.getBoundingClientRect().top
  if (tops.length && fromTop > scroller.clientHeight / 2) scroller.scrollBy(0, fromTop - scroller.clientHeight / 4)
}
