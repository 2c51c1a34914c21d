import { displays } from '../../records/item0'

/** A page, question, element or answer. Its drawings and speech are looked up among the generated media. */
export interface SampleItem {
  Title: string
  /** drawings in its two picture slots */
  picture?: string
  picture1?: string
  /** the spoken text if it isn't the title, and the text spoken with the right answer */
  speech?: string
  speech0?: string
  children?: SampleItem[]
  /** the element disappears when the page's first element is read */
  untilTouched?: boolean
  [field: string]: unknown
}

export interface SampleLesson extends SampleItem {
  /** the catalogue's folder, by its title */
  folder: string
  /** the drawing of its icon */
  cover: string
}

export const ink = '#2B2A33'
export const jade = '#17806D'
/** The colours that highlight the word being spoken. */
export const highlightColors = { Ufcolor: '#D8452E', Ucolor: '#F2B33D', Ufcolor1: '#D8452E', Ucolor1: '#F2B33D' }

/** An answer in a grid. On ordering pages `Seq` gives the order of the right ones. */
export const answer = (Title: string, picture: string, Correct: number, Seq = 0): SampleItem => ({
  Title,
  picture,
  Correct,
  Seq,
  Txtpic: displays.both,
  Lheight: 1.5,
})
