import { computed, proxyRefs, reactive, ref } from 'vue'
import { elementsOf } from '../../records/item'
import type { Item0 } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { isDone, pick } from '../../records/record'
import { withoutSpinner } from '../core/api/http'
import { useLessonSource } from '../core/lessonSource'
import { rootWindow } from '../core/rootWindow'
import { layoutFields, positionBody } from '../elements/boxes'
import { notifyError } from '../kit/messages'
import type { Face } from '../play/styles'

/** Holds the lesson being designed, its current page and the selection, and saves moved elements. */
export function useDesign(lid: number, itemid: number) {
  const source = useLessonSource()
  rootWindow.Lessonaudioid = 0
  const pvData = ref<Lesson | null>(null)
  /** the current page is held by ID, so that it survives the insertion of pages before it */
  const Itemid = ref(itemid)
  /** the selected element, the face that the arrow keys move, and whether the user selected it */
  const selection = reactive({ ID: 0, face: 0 as Face, byUser: false })
  /** IDs of elements that are not drawn */
  const hiddenitem0s = ref<number[]>([])

  const pages = computed(() => pvData.value?.itemvs ?? [])
  const total = computed(() => pages.value.length)
  const currentPage = computed(() => Math.max(1, pages.value.findIndex(({ ID }) => ID === Itemid.value) + 1))
  const Item = computed(() => pages.value[currentPage.value - 1])
  const elements = computed(() => (Item.value ? elementsOf(Item.value) : []))
  const runItem0 = computed(() => elements.value.find(({ ID }) => ID === selection.ID))

  const select = (id: number, face: Face = 0) => Object.assign(selection, { ID: id, face, byUser: true })
  const selectFirst = () => Object.assign(selection, { ID: elements.value[0]?.ID ?? 0, face: 0, byUser: false })

  /** Selects the next or previous element in reading order, wrapping around at the ends. */
  function step(by: 1 | -1) {
    const order = elements.value.toSorted((a, b) => a.Seq - b.Seq || a.ID - b.ID)
    const index = order.findIndex(({ ID }) => ID === selection.ID)
    select(order.at((index + by) % order.length)?.ID ?? 0)
  }

  function showPage(page: number) {
    void save()
    Itemid.value = pages.value[Math.min(Math.max(1, page), total.value) - 1]?.ID ?? 0
    hiddenitem0s.value = []
    selectFirst()
  }

  /** Reloads the lesson. The current page and the selection stay if they still exist. */
  const load = () => changeVoice(rootWindow.Lessonaudioid)

  /** Reloads the lesson with the sounds of a voice version, in which the dialogs then record. */
  async function changeVoice(voice: number) {
    await save()
    const before = currentPage.value
    pvData.value = await source.getLesson(lid, 1, 0, 0, voice)
    rootWindow.Lessonaudioid = voice
    for (const element of pages.value.flatMap(elementsOf)) {
      const unsaved = moved.get(element.ID)
      if (unsaved) moved.set(element.ID, Object.assign(element, pick(unsaved, layoutFields)))
    }
    if (!pages.value.some(({ ID }) => ID === Itemid.value)) showPage(before - 1)
    else if (!runItem0.value) selectFirst()
  }

  /** Elements that were moved since they were last saved. */
  const moved = new Map<number, Item0>()
  let saving = Promise.resolve(true)

  /** Saves the moved elements after any save in progress, and returns whether all are stored. */
  function save(): Promise<boolean> {
    saving = saving.then(write)
    return saving
  }
  async function write() {
    const elements = [...moved.values()]
    if (!elements.length) return true
    moved.clear()
    writing = true
    // A failed request is already reported.
    const reply = await withoutSpinner(source.updateItem0positions(elements.map(positionBody))).catch(() => undefined)
    writing = false
    if (reply && isDone(reply)) return true
    // The elements stay pending and go with the next save.
    for (const element of elements) if (!moved.has(element.ID)) moved.set(element.ID, element)
    if (reply) notifyError('更新失败！')
    return false
  }
  let writing = false
  const isSaved = () => !writing && !moved.size

  /** Saves a moved element. During another save it waits and goes with the next one. */
  function saveMoved(element: Item0) {
    moved.set(element.ID, element)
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
    step,
    showPage,
    load,
    changeVoice,
    save,
    saveMoved,
    isSaved,
  })
}
export type Design = ReturnType<typeof useDesign>
