import { elementsOf, type Item } from '../../records/item'
import { hasText, type Item0, untitledArea, uses } from '../../records/item0'

/** So many texts of a page are taken to say what a writing area is for. */
const maxTexts = 2

/**
 * Returns what a child is to write in an area: its own title, or else the texts that stand nearest to it, such as an instruction
 * and a character to copy.
 */
export function writingTask(area: Item0, page?: Item) {
  if (area.Title && area.Title !== untitledArea) return area.Title
  const middle = ({ Top0, Height0 }: Item0) => Top0 + Height0 / 2
  const distance = (text: Item0) =>
    Math.hypot(text.Left0 + text.Width0 / 2 - area.Left0 - area.Width0 / 2, middle(text) - middle(area))
  return elementsOf(page ?? {})
    .filter(({ Static, Txtpic }) => Static <= uses.static && hasText(Txtpic))
    .toSorted((a, b) => distance(a) - distance(b))
    .slice(0, maxTexts)
    .toSorted((a, b) => a.Top0 - b.Top0 || a.Left0 - b.Left0)
    .map(({ Title }) => Title)
    .join('　')
}
