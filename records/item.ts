import { answerKinds, displays, type Item0, item0, type Use, uses } from './item0'
import { isOneOf, unset } from './record'
import { audioSlot, pictureSlot } from './slots'

/** The author places the elements of these pages freely. */
export const placedPages = { reading: 2, free: 3 } as const
export type PlacedPage = (typeof placedPages)[keyof typeof placedPages]
/** These pages show a question above its answers in a grid. */
export const gridPages = { choice: 1, ordering: 4, relation: 5 } as const
export type GridPage = (typeof gridPages)[keyof typeof gridPages]

/** How a page of a page lesson works, by its `Type`. An administrator may have added types, which work as grids that are read aloud. */
export const pageTypes = { ...placedPages, ...gridPages }

/** A question of a question lesson, or a page of a page lesson. */
export const item = {
  ID: 0,
  Lid: 0,
  /** always 0: an item has no parent */
  Pid: 0,
  Cid: 0,
  Seq: 0,
  Cdate: null as string | null,
  Title: '',
  /** a note, or the answer */
  Content: '',
  /** see `pageTypes`; meaningful in page lessons only */
  Type: pageTypes.free as number,
  /** what the question shows, see `displays` */
  Txtpic: displays.text as number,
  Whitespace: 1,
  Pagenum: 1,
  /** see `answerKinds` */
  Correct: unset,

  /** seconds before the page turns, and before its first element */
  Staytime: 1,
  Staytime1: 0,
  /** hundredths of a second by which the reading progress leads the sound */
  Pointspeed: 10,

  /** 1: right answers must be found in their order */
  Ano: 0,
  /** answers in a row, 0 the lesson's; above 0 the page's own styles count */
  Col3: 0,
  Ffamily: '',
  Fcolor3: '#000000',
  Fcolor4: '#000000',
  Fsize3: 15,
  Fsize4: 10,
  Psizew3: 15,
  Psizeh3: 7,
  Psizew4: 10,
  Psizeh4: 5,
  Ufcolor: '#FF0000',
  Ucolor: '#FF0000',

  Txtbwidth: 0,
  Txtbstyle: 'solid',
  Txtbcolor: '#000000',
  Txtbgcolor: '',
  Txtbgcolor1: '',
  Indent: 0,
  Lheight: 1.2,
  Indent6: 0,
  Lheight6: 1.2,
  Fcolor00: '',
  Fcolor40: '',

  Picbwidth: 0,
  Picbstyle: 'solid',
  Picbcolor: '#000000',
  Picbgcolor: '',
  Bgcolor: '',
  /** 0 the page scrolls, 1 it is as high as the window */
  Bgfixed: 0,
  /** percent of the page's width, or of the window's height where fixed */
  Bgheight: 141,
  Bgwidth: 100,
  Zoom: 0,
  Bgx: '',
  Bgy: '',

  /** background or question picture, and the question's own picture on a grid page */
  Picid: 0,
  Picid1: 0,
  /** speech of the title and of the content */
  Auid: 0,
  Auid0: 0,
}

/** The fields that replies add. */
export const itemReplyFields = { ...pictureSlot(''), ...pictureSlot('1'), ...audioSlot(''), ...audioSlot('0') }

export type Item = typeof item & typeof itemReplyFields & { [List in ElementList]?: Item0[] }

/** The defaults of a new page or question, and of a new element or answer. Both have all fields, since they share one table. */
export const newPage = { ...item0, ...item, Ufcolor: '#FF0080' }
export const newElement = { ...item, ...item0 }

/** The lists in which a page of a reply holds its elements, by their `Static`. The first also holds a question's answers. */
export const elementLists = {
  [uses.dynamic]: 'itemvs',
  [uses.static]: 'itemvstatics',
  [uses.star]: 'itemvstars',
  [uses.medal]: 'itemvmedals',
  [uses.hand]: 'itemvhands',
} as const satisfies Record<Use, string>
export type ElementList = (typeof elementLists)[Use]

/** Returns all elements of a page, of every use. */
export const elementsOf = (page: { [List in ElementList]?: Item0[] }): Item0[] =>
  Object.values(elementLists).flatMap((list) => page[list] ?? [])

/** What an imported picture becomes on its new page, by `forwhat`: its background, or an element that covers it. */
export const pictureUses = { background: 1, element: 2 }

/** Returns whether a page has freely placed elements. The others show their answers in a grid. */
export const isPlacedPage = (type: number) => isOneOf(Object.values(placedPages), type)

const readsAloud: Record<PlacedPage, boolean> = { [placedPages.reading]: true, [placedPages.free]: false }
/** Returns whether such a page is read aloud, and each of its elements shows its effect face meanwhile. */
export const isReadingPage = (type?: number) => readsAloud[type as PlacedPage] === true
/** Returns whether a child does something with the elements of such a page: he follows their links and matches them. */
export const isFreePage = (type?: number) => readsAloud[type as PlacedPage] === false

const judges: Record<GridPage, boolean> = { [gridPages.choice]: true, [gridPages.ordering]: true, [gridPages.relation]: false }
/** Returns whether the answers on such a page are marked right or wrong. */
export const isJudgedPage = (type: number) => judges[type as GridPage] ?? false
/** Returns what an element counts as on such a page: where answers are marked, a text that was made to be heard is a right one. */
export const answerKindOn = (type: number, { Correct }: Pick<Item0, 'Correct'>) =>
  isJudgedPage(type) && Correct === answerKinds.readAloud ? answerKinds.right : Correct

/** A fixed page is as high as the window; the others scroll. */
export const isFixedPage = ({ Bgfixed }: Pick<Item, 'Bgfixed'>) => Number(Bgfixed) === 1
