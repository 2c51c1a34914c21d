import { elementsOf, type Item } from '../../records/item'
import { hasText, type Item0, untitledArea, uses } from '../../records/item0'

/** Returns the title that an area's author has written, or ''. */
const ownTitle = ({ Title }: Item0) => (Title === untitledArea ? '' : Title)

/** So many texts of a page are taken to say what a writing area is for. */
const maxTexts = 2

const textsOf = (page?: Item) => elementsOf(page ?? {}).filter(({ Static, Txtpic }) => Static <= uses.static && hasText(Txtpic))

/**
 * Returns what a child is to write in an area: its own title, or else the texts that stand nearest to it, such as an instruction
 * and a character to copy.
 */
export function writingTask(area: Item0, page?: Item) {
  if (ownTitle(area)) return ownTitle(area)
  const middle = ({ Top0, Height0 }: Item0) => Top0 + Height0 / 2
  const distance = (text: Item0) =>
    Math.hypot(text.Left0 + text.Width0 / 2 - area.Left0 - area.Width0 / 2, middle(text) - middle(area))
  return textsOf(page)
    .toSorted((a, b) => distance(a) - distance(b))
    .slice(0, maxTexts)
    .toSorted((a, b) => a.Top0 - b.Top0 || a.Left0 - b.Left0)
    .map(({ Title }) => Title)
    .join('　')
}

/** Returns a text's phrases, with spaces around each. */
const phrases = (text: string) => ` ${text.replace(/[^\p{L}\p{N}]+/gu, ' ').trim()} `

/** Returns the title that an empty area shows on its page: none where a text of the page says the same, such as “写一写：月”. */
export function taskOnPage(area: Item0, page?: Item) {
  const title = ownTitle(area)
  return textsOf(page).some(({ Title }) => phrases(Title).includes(phrases(title))) ? '' : title
}
