import { item0 } from './item0'
import { lesson } from './lesson'
import { unset } from './record'

const symbolSizes = ['Isize1', 'Isize2', 'Isize3'] as const
export const readColours = [
  'Ucolor',
  'Ufcolor',
  'Ucolor1',
  'Ufcolor1',
  'Frcolor0',
  'Frbgcolor0',
  'Frcolor1',
  'Frbgcolor1',
] as const
export const readLines = ['Frustyle0', 'Frucolor0', 'Frustyle1', 'Frucolor1'] as const
const textLines = ['Txtustyle0', 'Txtucolor0', 'Txtustyle1', 'Txtucolor1'] as const

/** What templates hold: fields of the lesson, element or settings that they are saved from and applied to. */
export const templateFields = {
  lessonTexts: [
    ...symbolSizes,
    ...(['Fsize1', 'Fsize2', 'Fsize3', 'Fsize4', 'Fsize5', 'Fsize6'] as const),
    ...(['Fcolor1', 'Fcolor2', 'Fcolor3', 'Fcolor4', 'Fcolor40', 'Fcolor5', 'Fcolor6'] as const),
    ...(['Fcolor0', 'Ficolor1', 'Ficolor2', 'Ficolor3', 'Ficolor4', 'Ficolor5', 'Ucolor', 'Ufcolor'] as const),
  ],
  lessonPictures: [
    ...symbolSizes,
    ...(['Psizew1', 'Psizew2', 'Psizew3', 'Psizew4', 'Psizew5'] as const),
    ...(['Psizeh1', 'Psizeh2', 'Psizeh3', 'Psizeh4', 'Psizeh5'] as const),
  ],
  element: [
    ...(['Fsize0', 'Fcolor0', 'Fcolor00', 'Fsize1', 'Fcolor1', 'Fcolor10', 'Fcolor40'] as const),
    ...(['Staytime', 'Ffamily', 'Lheight', 'Lspacing', 'Txtbgcolor', 'Txtbgcolor1', 'Picbgcolor'] as const),
    ...(['Txtbcolor', 'Txtbwidth', 'Txtbstyle', 'Picbcolor', 'Picbwidth', 'Picbstyle'] as const),
    ...readColours,
    ...readLines,
    ...textLines,
  ],
  elementBoxes: ['Left0', 'Top0', 'Width0', 'Height0', 'Left1', 'Top1', 'Width1', 'Height1'],
  /** pixels: the board's position and size, and the picture's size */
  whiteboard: ['Left0', 'Top0', 'Width0', 'Height0', 'Width1', 'Height1'],
  reading: [...readColours, ...readLines, ...textLines],
} as const

const styleDefaults = { ...item0, ...lesson }
type Style = (typeof templateFields)[keyof typeof templateFields][number]

/** What a template is for, by its `Type`. */
export const templateKinds = { lesson: 1, element: 2, whiteboard: 3, reading: 4, keywords: 5 }

/** Styles saved under a name. What a template does not hold is null, so that applying it changes only what it holds. */
export const template = {
  ID: 0,
  Cid: 0,
  Title: '',
  /** see `templateKinds` */
  Type: templateKinds.lesson,
  ...(Object.fromEntries(
    Object.values(templateFields).flatMap((fields) =>
      fields.map((field) => [field, typeof styleDefaults[field] === 'number' ? unset : null]),
    ),
  ) as { [F in Style]: (typeof styleDefaults)[F] | null }),
  /** keywords for drawing pictures */
  Vstring: null as string | null,
}
export type Template = typeof template
