import type { Item } from '../../records/item'
import type { Item0 } from '../../records/item0'
import type { AnswerKind } from '../play/blank'
import type { ReaderState } from './state'

export interface AnswerQuestion {
  kind: AnswerKind
  choices: string[]
}

/** What the reader asks of the screen around it. */
export interface ReaderHost {
  /** Asks on a keyboard; '' takes an answer back, 'closed' leaves everything as it was. */
  ask(question: AnswerQuestion): Promise<{ value: string } | 'closed'>
  /** the lesson has been read to its end: from the beginning again? */
  askAgain(): Promise<'yes' | 'no' | 'closed'>
  lessonDone(): void
  /** the film's next and previous lesson */
  goNext(): void
  goPrevious(): void
  /** brings an element into view */
  showElement(element: Item0): void
  openLink(address: string, title: string): void
  /** elements that a video plays at its own times */
  isCue(element: Item0): boolean
}

/** One pane's reader: its parts call each other through it. */
export interface Reader extends ReaderHost {
  state: ReaderState
  showPage(page: number): void

  // playing
  start(): Promise<void>
  start0(): void
  stop(): void
  /** ends auto-play; what sounds now goes on */
  stopPlaying(): void
  readFrom(element: Item0): void
  completePage(): void
  handleCurrentChange(page: number): void
  /** `asked`: by the child, so nothing is repeated */
  forword1(asked?: boolean): void
  back1(): void
  clickItem1(): void
  say(clip: { Aufilename: string; Pointspeed: number }, signal: AbortSignal, silent?: boolean): Promise<void>

  // answering
  sound(element: Pick<Item0, 'Audiocf'>, right: boolean): string
  setSMeffect(id: number): void
  forfeit(): void
  judgeRead(element: Item0): 'read' | 'ask' | 'refused'
  answer(element: Item0, signal: AbortSignal): Promise<void>

  // following
  clickLink(element: Item0, automatic?: boolean): void
  earnStar(): void
  entered(): void
  later(seconds: number, act: () => void): void

  // clicks
  clickElement(element: Item0): void
  clickItem(element: Item0, asked: boolean): void
  clickItem4(element: Item0): void
  readQuestion(page: Item): void
}
