import { computed, onScopeDispose, proxyRefs, reactive, ref, shallowRef, watch } from 'vue'
import { elementsOf } from '../../records/item'
import type { Item0 } from '../../records/item0'
import { isPageLesson, type Lesson } from '../../records/lesson'
import { pageToShow } from '../../records/order'
import { isDone } from '../../records/record'
import { endedRuns } from '../audio/speechRuns'
import { useLessonSource } from '../core/lessonSource'
import { rootWindow } from '../core/rootWindow'
import { keepLayouts, layoutRows, layouts } from '../elements/layouts'
import { notifyResult } from '../kit/messages'
import type { Face } from '../play/styles'

/** Holds the lesson being designed as it is stored, its current page and the selection, and saves what is moved. */
export function useDesign(lid: number, itemid: number) {
  const source = useLessonSource()
  rootWindow.Lessonaudioid = 0
  const pvData = shallowRef<Lesson | null>(null)
  /** the current page is held by ID, so that it survives the insertion of pages before it */
  const Itemid = ref(itemid)
  /** the element that the user selected last, maybe on another page, and the face that the arrow keys move */
  const selection = reactive({ ID: 0, face: 0 as Face })
  /** IDs of elements that are not drawn */
  const hiddenitem0s = ref<number[]>([])

  const pages = computed(() => pvData.value?.itemvs ?? [])
  const total = computed(() => pages.value.length)
  const currentPage = computed(() => Math.max(1, pages.value.findIndex(({ ID }) => ID === Itemid.value) + 1))
  const Item = computed(() => pages.value[currentPage.value - 1])
  const elements = computed(() => (Item.value ? elementsOf(Item.value) : []))
  const isSelected = ({ ID }: Item0) => ID === selection.ID
  /** The selected element, on which the commands work. It is always marked: the steps of an exercise mark none. */
  const runItem0 = computed(() =>
    pvData.value && isPageLesson(pvData.value.Type)
      ? elements.value.find((element) => isSelected(element) && !hiddenitem0s.value.includes(element.ID))
      : undefined,
  )
  const select = (id: number, face: Face = 0) => Object.assign(selection, { ID: id, face })

  /** Returns the element that a new one follows: the selected one, or else the last one read or seen. */
  const previous = () => runItem0.value ?? Item.value?.itemvs?.at(-1) ?? Item.value?.itemvstatics?.at(-1)
  /** Returns the element whose settings a new one takes over. */
  const model = () => pages.value.flatMap(elementsOf).find(isSelected) ?? previous()

  /** Selects the next or previous element in reading order, wrapping around at the ends. */
  function step(by: 1 | -1) {
    const order = elements.value.toSorted((a, b) => a.Seq - b.Seq || a.ID - b.ID)
    const index = runItem0.value ? order.indexOf(runItem0.value) : by < 0 ? 0 : -1
    select(order.at((index + by) % order.length)!.ID)
  }

  function showPage(page: number) {
    void save()
    Itemid.value = pages.value[Math.min(Math.max(1, page), total.value) - 1]?.ID ?? 0
    hiddenitem0s.value = []
  }

  const pageIDs = () => pages.value.map(({ ID }) => ID)
  /** Shows the page that `pageToShow` names after the lesson's pages have changed. */
  const showAfter = (before: readonly number[]) => showPage(pageToShow(before, pageIDs(), Itemid.value))

  /** Runs a command that may add pages. If it has, the first of them is shown. */
  async function adding(command: () => Promise<unknown>) {
    const before = pageIDs()
    if (!(await command())) return
    await load()
    showAfter(before)
  }

  /** Shows the page with an ID, and selects one of its elements. */
  function showElement(page: number, element: number) {
    void save()
    Itemid.value = page
    hiddenitem0s.value = []
    select(element)
  }

  /** Reloads the lesson. The current page and the selection stay if they still exist. */
  const load = () => changeVoice(rootWindow.Lessonaudioid)

  watch(() => endedRuns.get(lid), load)

  /** Reloads the lesson with the sounds of a voice version, in which the dialogs then record. */
  async function changeVoice(voice: number) {
    await save()
    const before = pageIDs()
    const lastSave = saving
    const lesson = await source.getLesson(lid, 1, 0, 0, voice)
    // What was saved meanwhile may be missing in it.
    if (saving !== lastSave) return changeVoice(voice)
    pvData.value = lesson
    rootWindow.Lessonaudioid = voice
    if (!pages.value.some(({ ID }) => ID === Itemid.value)) showAfter(before)
  }

  /** IDs of the elements whose layouts are still to be stored. Those that a dialog has changed are not among them. */
  const moved = reactive(new Set<number>())
  let saving = Promise.resolve(true)
  onScopeDispose(() => layouts.clear())

  /** Saves the moved elements after any save in progress, and returns whether all are stored. */
  function save(): Promise<boolean> {
    if (moved.size) saving = saving.then(write)
    return saving
  }
  async function write() {
    const sent = new Map([...layouts].filter(([id]) => moved.has(id)))
    // A failed request is already reported.
    const reply = sent.size
      ? await source.updateItem0positions(layoutRows(sent), { background: true }).catch(() => undefined)
      : { code: 0 }
    if (!reply || !isDone(reply)) return !!reply && notifyResult(reply, '更新')
    keepLayouts(pages.value.flatMap(elementsOf), sent)
    // What was moved on meanwhile goes with the next save.
    for (const id of moved) if (!layouts.has(id)) moved.delete(id)
    return true
  }
  const isSaved = (id?: number) => (id ? !moved.has(id) : !moved.size)

  /** Saves a moved element. During another save it waits and goes with the next one. */
  function saveMoved(id: number) {
    moved.add(id)
    void save()
  }

  return proxyRefs({
    pvData,
    Item,
    total,
    currentPage,
    elements,
    runItem0,
    selection,
    hiddenitem0s,
    select,
    previous,
    model,
    step,
    showPage,
    showElement,
    adding,
    load,
    changeVoice,
    save,
    saveMoved,
    isSaved,
  })
}
export type Design = ReturnType<typeof useDesign>
