import { computed, reactive, toRefs } from 'vue'
import { pick } from '../../records/record'
import { readColours, readLines } from '../../records/template'
import { common } from '../core/common'
import { playSetting } from '../core/playSetting'
import { sourceOnScreen } from '../core/lessonSource'
import { activePane, rootWindow, setActivePane, visiblePanes } from '../core/rootWindow'
import { ask } from '../kit/messages'
import { reading } from '../reader/engine/reading'
import { type Effect, fieldsThat, type PlayForm, type Staytime } from './rows'
import { onPlayer } from './screens'

const fieldsOf = (effect: Effect) => fieldsThat(effect) as (keyof typeof common)[]

const confirmedFields = fieldsOf('confirmed')
const previewedFields = fieldsOf('previewed')

const readDraft = () => ({
  ...(pick(common, [...confirmedFields, ...fieldsOf('split'), 'sizeSN']) as typeof common),
  Lessonaudioid: rootWindow.Lessonaudioid,
})
const draft = reactive(readDraft())
let snapshot = pick(common, previewedFields)

/** The colours and lines of the reading effect. A template fills only this copy, which lasts for the run. */
const effect = reactive(pick(common, [...readColours, ...readLines]))

/** The reader keeps its pan as a fraction of the page; the dialog shows whole percent. */
const inPercent = (field: 'positionLeft' | 'positionTop') =>
  computed({ get: () => Math.round(reading[field] * 100), set: (percent) => (reading[field] = percent / 100) })

/** The rows edit the draft, the reading effect, and `common` itself for all else. */
export const form: PlayForm = reactive({
  ...toRefs(common),
  ...toRefs(draft),
  ...toRefs(effect),
  positionLeft: inPercent('positionLeft'),
  positionTop: inPercent('positionTop'),
  // These have no row: they only travel into and out of templates.
  Txtustyle0: 'none',
  Txtucolor0: '#000000',
  Txtustyle1: 'none',
  Txtucolor1: '#000000',
})

/** Each stay time, with the screen's own value that holds while the time is not set. */
const ownStaytimes: Record<Staytime, () => number | undefined> = {
  staytiemL: () => rootWindow.offeredSteps?.Staytime,
  staytiemI: () => activePane()?.reader?.staytimes().page,
  staytiemI0: () => activePane()?.reader?.staytimes().element,
}

/** Puts the screen's own time on the slider of a stay time that is left at 缺省. */
function showOwnStaytime(field: Staytime) {
  if (!draft[`show${field}`]) draft[field] = ownStaytimes[field]() ?? draft[field]
}

/** Does what follows from a change of a control, besides its own value. */
export function followChange(field: keyof PlayForm) {
  for (const time of Object.keys(ownStaytimes) as Staytime[]) {
    if (field === time) draft[`show${time}`] = 1
    if (field === `show${time}`) showOwnStaytime(time)
  }
  if (field === 'showSN' || field === 'colorSN') common.sizeSN = draft.sizeSN
  if (fieldsThat('reading').includes(field)) Object.assign(common, effect)
}

/** Fills the form for an opening. */
export function prepare() {
  Object.assign(draft, readDraft())
  snapshot = pick(common, previewedFields)
  showOwnStaytime('staytiemI')
  showOwnStaytime('staytiemI0')
}

/** Takes back what was only previewed. */
export const restore = () => void Object.assign(common, snapshot)

/** Closes the dialog; what was not applied is dropped. */
export function cancelSet() {
  restore()
  playSetting.visible = false
}

/** Applies the form. From now on 取消 returns to these values. */
export function okSet(staysOpen: boolean) {
  Object.assign(common, pick(draft, confirmedFields))
  for (const pane of visiblePanes()) pane.reader?.restartRepeats()
  // The size of the numbers reaches the screen when the dialog closes.
  snapshot = { ...pick(common, previewedFields), sizeSN: draft.sizeSN }
  if (!staysOpen) cancelSet()
  return applyVoice(draft.Lessonaudioid)
}

async function applyVoice(voice: number) {
  if (!onPlayer() || voice === rootWindow.Lessonaudioid) return
  if (sourceOnScreen().isFile || (await ask('切换声音需要重新加载课程，可能需要一定时间，请确认！')) === 'yes')
    await rootWindow.panes.mainwindow?.changeVoice?.(voice)
}

/** Splits the window as chosen, with the first pane active and the zoom reset. */
export async function okSetSplit() {
  await setActivePane('mainwindow')
  Object.assign(common, { split: draft.split, splitlink: draft.splitlink, scale: 1 })
  activePane()?.reader?.turnLinkedPanes()
  cancelSet()
}
