import { audioSlot, pictureSlot } from './slots'

/** What an element is for, by its `Static`. */
export const uses = { dynamic: 0, static: 1, star: 2, medal: 3, hand: 4 } as const
export type Use = (typeof uses)[keyof typeof uses]

/** What an answer or a dynamic element counts as, by its `Correct`. A reading pause can be switched on and off. */
export const answerKinds = { wrong: 0, right: 1, readAloud: 2, pauseOn: 4, pauseOff: 5 } as const
export type AnswerKind = (typeof answerKinds)[keyof typeof answerKinds]
/** A pause mark stops autoplay while it is switched on. */
export const isPause = ({ Correct }: { Correct: number }) => Correct === answerKinds.pauseOn || Correct === answerKinds.pauseOff

/** What a question, an answer or an element shows, by its `Txtpic`. */
export const displays = { text: 0, picture: 1, both: 2 } as const
export type Display = (typeof displays)[keyof typeof displays]
const parts: Record<Display, { text: boolean; picture: boolean }> = {
  [displays.text]: { text: true, picture: false },
  [displays.picture]: { text: false, picture: true },
  [displays.both]: { text: true, picture: true },
}
const partsOf = (display?: number) => parts[display as Display] ?? parts[displays.text]
export const hasText = (display?: number) => partsOf(display).text
export const hasPicture = (display?: number) => partsOf(display).picture

/** The title of a writing area whose author has written none. It is never shown. */
export const untitledArea = '手写'

/** How a picture fills its box, by its `Zoom`. A strip repeats it in one row. */
export const pictureFits = { stretch: 0, contain: 1, strip: 2 }

/** the highest `Zindex` */
export const maxZindex = 1000

/** An answer of a question, or an element placed on a page. Boxes and font sizes are in percent of the page's width. */
export const item0 = {
  ID: 0,
  Lid: 0,
  /** the question or page it belongs to */
  Pid: 0,
  Cid: 0,
  Seq: 0,
  Cdate: null as string | null,
  Title: '',
  /** a note; the right filling where the child answers */
  Content: '',
  Whitespace: 1,
  Textalign: 'left',
  Ffamily: '缺省字体',
  /** see `displays` */
  Txtpic: displays.text as number,
  /** see `uses` */
  Static: uses.static as Use,
  /** see `answerKinds` */
  Correct: answerKinds.readAloud as number,
  /** a page number, an address, or 【AI】 */
  Link: '',
  /** comma list of the dynamic elements that make a static one appear */
  Mid: '',
  Piclink: 0,
  Txtlink: 0,
  /** 1: the first face is hidden while the effect face shows */
  Hideorig: 1,
  Audiocf: 1,
  Zindex: 0,
  /** seconds after its sound before the next element */
  Staytime: 1,
  Pointspeed: 1,
  /** seconds of delay + 1, negative if the star disappears instead of appearing */
  Star: 1,
  /** stars needed, negative if the medal disappears instead of appearing */
  Medal: 1,
  /** how long a star or medal stays, in ticks */
  Effect: 0,
  /** JSON list of the sounds that play during a video, see `Cue` */
  Audioids: '[]',

  Left0: 40,
  Top0: 20,
  Width0: 20,
  Height0: 7,
  Left1: 30,
  Top1: 30,
  Width1: 40,
  Height1: 14,
  /** degrees */
  Angle0: 0,
  Angle1: 0,
  Font0: '',
  Font1: '',
  Fsize0: 5,
  Fsize1: 8,
  Fcolor0: '#000000',
  Fcolor00: '#FFFFFF',
  Fcolor1: '#880000',
  Fcolor10: '#FFFFFF',
  Fcolor40: '',
  Ucolor: '#FF0000',
  Ufcolor: '#FF0000',
  Ucolor1: '#FF0000',
  Ufcolor1: '#FF0000',
  Frcolor0: '',
  Frbgcolor0: '',
  Frcolor1: '',
  Frbgcolor1: '',
  Frustyle0: 'none',
  Frucolor0: '#000000',
  Frustyle1: 'none',
  Frucolor1: '#000000',
  Txtustyle0: 'none',
  Txtucolor0: '#000000',
  Txtustyle1: 'none',
  Txtucolor1: '#000000',
  Txtbwidth: 0,
  Txtbstyle: 'solid',
  Txtbcolor: '#000000',
  Txtbgcolor: '',
  Txtbgcolor1: '',
  /** em */
  Indent: 0,
  Lheight: 1.2,
  Lspacing: 0,
  Indent6: 0,
  Lheight6: 1.2,

  /** see `pictureFits` */
  Zoom: 0,
  Bgx: '',
  Bgy: '',
  Bgratio: 1,
  Bgoffsetx: 0,
  Bgoffsety: 0,
  Picbgcolor: '',
  Picblur: 0,
  Picbwidth: 0,
  Picbstyle: 'solid',
  Picbcolor: '#000000',
  Bgcolor: '',

  /** its picture or video, and the effect face's */
  Picid: 0,
  Picid1: 0,
  /** speech of the title and of the content */
  Auid: 0,
  Auid0: 0,
  /** subtitles of a video */
  Vtid: 0,
}

/** The fields that replies add. */
export const item0ReplyFields = { ...pictureSlot(''), ...pictureSlot('1'), ...audioSlot(''), ...audioSlot('0'), Vtfilename: '' }

export type Item0 = typeof item0 & typeof item0ReplyFields

/** Returns the fields of an element whose picture covers its page. `height` is in percent of the page's width. */
export function cover(height: number) {
  const box = { Left0: 0, Top0: 0, Width0: 100, Height0: height, Left1: 0, Top1: 0, Width1: 100, Height1: height }
  return { ...box, Seq: 10, Title: '背景图片', Txtpic: displays.picture, Correct: answerKinds.wrong }
}
