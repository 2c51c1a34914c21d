import type { Item0 } from '../../records/item0'
import { isDone } from '../../records/record'
import type { LessonSource } from '../core/lessonSource'
import { notifyWarning } from '../kit/messages'

/** Gives elements the sound of their titles, in the user's voice. It stops at a refusal, which would meet the others too. */
export async function speakTitles(source: LessonSource, elements: readonly Item0[], lessonaudioid: number, signal: AbortSignal) {
  for (const { Auid: id, Title: txt, Lid: lid } of elements) {
    if (signal.aborted) return
    const reply = await source.makeAudio({ id, lid, txt }, lessonaudioid, { background: true }).catch(() => undefined)
    if (!reply || !isDone(reply)) return notifyWarning(`文字还没有语音。${reply?.msg ?? ''}`)
  }
}
