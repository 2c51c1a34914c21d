import type { Item } from '../../../records/item'
import type { Item0 } from '../../../records/item0'
import type { AnswerQuestion } from '../../play/blank'
import type { ReaderState } from './state'

/** What the reader asks of the screen around it. */
export interface ReaderHost {
  /** asks on a keyboard, until the signal: '' takes an answer back, nothing leaves everything as it was */
  ask(question: AnswerQuestion, signal: AbortSignal): Promise<string | undefined>
  /** the lesson has been read to its end: from the beginning again? */
  askAgain(): Promise<boolean>
  /** the end of the lesson, unless a film goes on */
  lessonDone(): void
  /** the film's next or previous lesson */
  turnFilm(step: 1 | -1): void
  /** brings an element into view */
  showElement(element: Item0): void
  /** a new page begins at its top */
  showTop(): void
  openLink(address: string, title: string): void
  /** the question board, with a text as the question */
  openBoard(question: string): void
}

/** One pane's reader: its parts call each other through it. */
export interface Reader extends ReaderHost {
  state: ReaderState
  showPage(page: number): void

  // playing
  start(): Promise<void>
  /** begins the lesson anew, with its first page or another one */
  restart(page?: number): void
  /** ends everything that sounds or is about to */
  stop(): void
  readFrom(element: Item0): void
  leavePage(): void
  completePage(): void
  /** shows a page without reading it */
  turnTo(page: number): void
  handleCurrentChange(page: number): void
  /** `asked`: by the child, so nothing is repeated */
  forword1(asked?: boolean): void
  back1(): void
  /** ends the reading of an element, and its effect face goes */
  clickItem1(): void
  say(clip: { Aufilename: string; Pointspeed: number }, signal: AbortSignal, silent?: boolean): Promise<void>

  // answering
  setSMeffect(id: number): void
  forfeit(): void
  /** takes back what answering an element changed; answers how to undo that */
  restore(element: Item0): () => void
  match(trigger: Item0, when: 'clicked' | 'answered'): void
  judgeRead(element: Item0): 'read' | 'ask' | 'refused'
  answer(element: Item0, signal: AbortSignal): Promise<void>

  // following
  clickLink(element: Item0, automatic?: boolean): void
  earnStar(): void
  entered(): void
  later(seconds: number, act: () => void): void
  withdraw(): void

  // videos that static elements speak for
  videoEvents: Record<string, (event: Event) => void>
  holdVideo(): void
  releaseVideo(): void
  cueShown(element: Item0): boolean
  changeVideoid(element: Item0): void

  // clicks
  clickElement(element: Item0): void
  clickItem(element: Item0, asked: boolean): void
  clickItem4(element: Item0): void
  readQuestion(page: Item): void
}
