import type { Item } from './item'
import { displays } from './item0'
import { isOneOf, pick } from './record'
import { pictureSlot } from './slots'

/** Which screen plays a lesson, by its `Type`. */
export const lessonTypes = {
  steps: 1,
  combined: 2,
  fillIn: 3,
  sorting: 4,
  relations: 5,
  writing: 6,
  pages: 7,
} as const
export type LessonType = (typeof lessonTypes)[keyof typeof lessonTypes]

/**
 * What a lesson or a scene costs, by its `Feeid`: free for members, public for guests too, charged at the list price, premium
 * at its own `Price` in yuan.
 */
export const feeKinds = { free: 0, public: 1, charged: 2, premium: 3 } as const
export type FeeKind = (typeof feeKinds)[keyof typeof feeKinds]
/** For whom the platform's lessons of a fee kind are open. Buyers have paid for them, or were given them. */
type Audience = 'everybody' | 'members' | 'buyers'
const audiences: Record<FeeKind, Audience> = {
  [feeKinds.free]: 'members',
  [feeKinds.public]: 'everybody',
  [feeKinds.charged]: 'buyers',
  [feeKinds.premium]: 'buyers',
}
export const isOpenTo = (audience: Audience, fee: number) => audiences[fee as FeeKind] === audience
export const feesFor = (audience: Audience) => Object.values(feeKinds).filter((fee) => isOpenTo(audience, fee))

/** How the screen is turned, by `Orient`. */
export const orientations = { any: 0, landscape: 1, portrait: 2 }

/** A lesson: what authors build and children play. */
export const lesson = {
  ID: 0,
  /** author */
  Cid: 0,
  Title: '',
  /** folder of the catalogue */
  Classify: 0,
  Seq: 0,
  /** description; the characters to practise in a writing lesson */
  Content: '',
  Cdate: null as string | null,
  Valid: 1,
  /** comma list of the synthetic voices used so far */
  Voiceids: '',

  /** see `lessonTypes` */
  Type: lessonTypes.combined as number,
  /** what the questions, the answers and the copy step show, see `displays` */
  Txtpic: displays.text as number,
  Txtpic0: displays.text as number,
  Txtpic6: displays.text as number,
  /** 1 questions in their order, 0 shuffled */
  Quo: 0,
  /** columns of the preview and summary grids, and of the answer grids */
  Col1: 4,
  Col2: 4,
  /** see `orientations` */
  Orient: orientations.any,
  Hidenav: 0,
  /** millimetres */
  Pagesizew: 185,
  Pagesizeh: 260,
  Ffamily: '缺省字体',
  /** speech recognition language */
  Devpid: '1537',
  /** name of the default voice version */
  Defaudio: '默认声音',
  Agefrom: 2,
  Ageto: 10,

  /** see `feeKinds` */
  Feeid: feeKinds.free as number,
  Price: 0,
  Ownerid: 0,
  /** 1: only the author and administrators may copy or download */
  Protect: 0,

  /** sounds for right, wrong and the turning page: media of the system table */
  Auidc: 0,
  Auidf: 0,
  Auidp: 0,

  /** icon and introduction */
  Picid0: 0,
  Picid1: 0,

  Fsize1: 10,
  Fsize2: 20,
  Fsize3: 15,
  Fsize4: 10,
  Fsize5: 40,
  Fsize6: 5,
  Fcolor1: '#000000',
  Fcolor2: '#000000',
  Fcolor3: '#000000',
  Fcolor4: '#000000',
  Fcolor5: '#000000',
  Fcolor6: '#000000',
  /** a finished answer */
  Fcolor40: '',
  /** outline of all texts */
  Fcolor0: '#FFFFFF',
  Ficolor1: '#00FF00',
  Ficolor2: '#FF0000',
  Ficolor3: '#00FF00',
  Ficolor4: '#FF0000',
  Ficolor5: '#0000FF',
  Isize1: 3,
  Isize2: 12,
  Isize3: 5,
  /** cursor and text of the reading progress */
  Ucolor: '#FF0000',
  Ufcolor: '#FF0000',
  Psizew1: 10,
  Psizew2: 20,
  Psizew3: 15,
  Psizew4: 10,
  Psizew5: 40,
  Psizeh1: 5,
  Psizeh2: 10,
  Psizeh3: 7,
  Psizeh4: 5,
  Psizeh5: 20,
}

/** The fields that replies add. */
export const lessonReplyFields = {
  Realname: '',
  Classifytitle: '',
  Ownername: '',
  Aufilenamec: '',
  Aufilenamef: '',
  Aufilenamep: '',
  ...pictureSlot('0'),
  ...pictureSlot('1'),
}

export type Lesson = typeof lesson &
  typeof lessonReplyFields & {
    itemvs?: Item[]
    /** on the first row of a list: the folder that was listed */
    treeidbak?: number
  }

/** A lesson of a reply with all defaults, as JSON has them. */
const unchanged: Record<string, unknown> = JSON.parse(JSON.stringify({ ...lesson, ...lessonReplyFields }))

/** Returns a lesson without the fields that have their defaults: most of a hundred. A list of thousands is sent like this. */
export const briefLesson = (row: Partial<Lesson>): Partial<Lesson> =>
  Object.fromEntries(Object.entries(row).filter(([field, value]) => value !== unchanged[field]))
export const wholeLesson = (row: Partial<Lesson>) => ({ ...unchanged, ...row }) as Lesson

/** What catalogues show of a lesson, and what their commands need before it is opened. */
const tileFields = [
  ...(['ID', 'Cid', 'Title', 'Classify', 'Seq', 'Type', 'Txtpic', 'Txtpic0', 'Feeid', 'Price', 'Protect'] as const),
  ...(['Pictype0', 'Picfilename0', 'Pictype1', 'Picfilename1'] as const),
]
export type LessonTile = Pick<Lesson, (typeof tileFields)[number]>

const unchangedTile = pick(unchanged as Lesson, tileFields)
export const briefTile = (row: LessonTile) => briefLesson(pick(row, tileFields))
/** Returns what a tile is made of, before its pictures are added. */
export const tileOf = (row: typeof lesson) => pick(row as Lesson, [...tileFields, 'Picid0', 'Picid1'])
export const wholeTile = (row: Partial<LessonTile>): LessonTile => ({ ...unchangedTile, ...row })

/** Page lessons hold pages with placed elements; the others hold questions with answers. */
export const isPageLesson = (type: number) => type === lessonTypes.combined || type === lessonTypes.pages

/** Exercises are played in learning steps. */
export const isExercise = (type: number) =>
  isOneOf([lessonTypes.steps, lessonTypes.fillIn, lessonTypes.sorting, lessonTypes.relations], type)

/** What deleting lessons means for others: who has bought them keeps them, and results of the rest are deleted. */
export interface DeletionEffects {
  buyers: number
  results: number
}
