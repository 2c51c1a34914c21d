import { computed, proxyRefs, reactive, ref } from 'vue'
import type { Item0 } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { isDone } from '../../records/record'
import { withoutSpinner } from '../core/api/http'
import { useLessonSource } from '../core/lessonSource'
import { layoutFields, positionBody } from '../elements/boxes'
import { pick } from '../elements/form'
import { notifyError } from '../kit/messages'
import type { Face } from '../play/styles'
import { elementsOf } from './layers'

/** The lesson that is designed, with one of its pages on screen. All that is drawn follows from these records. */
export function useDesign(lid: number, itemid: number) {
  const source = useLessonSource()
  const pvData = ref<Lesson | null>(null)
  /** the page on screen: by its ID it is found again whatever comes before it */
  const Itemid = ref(itemid)
  /** the element in hand, the face that keys move, and whether it was taken up by hand */
  const chosen = reactive({ ID: 0, face: 0 as Face, held: false })
  /** IDs of elements that are not drawn */
  const hiddenitem0s = ref<number[]>([])

  const pages = computed(() => pvData.value?.itemvs ?? [])
  const total = computed(() => pages.value.length)
  const currentPage = computed(() => Math.max(1, pages.value.findIndex(({ ID }) => ID === Itemid.value) + 1))
  const Item = computed(() => pages.value[currentPage.value - 1])
  const elements = computed(() => (Item.value ? elementsOf(Item.value) : []))
  const runItem0 = computed(() => elements.value.find(({ ID }) => ID === chosen.ID))

  const take = (id: number, face: Face = 0) => Object.assign(chosen, { ID: id, face, held: true })
  const chooseFirst = () => Object.assign(chosen, { ID: elements.value[0]?.ID ?? 0, face: 0, held: false })

  /** Takes up the next element in the order of reading, or the one before; the last is followed by the first. */
  function step(by: 1 | -1) {
    const order = elements.value.toSorted((a, b) => a.Seq - b.Seq || a.ID - b.ID)
    const at = order.findIndex(({ ID }) => ID === chosen.ID)
    take(order.at((at + by) % order.length)?.ID ?? 0)
  }

  function showPage(page: number) {
    void save()
    Itemid.value = pages.value[Math.min(Math.max(1, page), total.value) - 1]?.ID ?? 0
    hiddenitem0s.value = []
    chooseFirst()
  }

  /** Reads the lesson again. Page and element in hand stay, as long as they are there. */
  async function load() {
    await save()
    const before = currentPage.value
    pvData.value = await source.getLesson(lid, 1, 0, 0, 0)
    for (const element of pages.value.flatMap(elementsOf)) {
      const unsaved = moved.get(element.ID)
      if (unsaved) moved.set(element.ID, Object.assign(element, pick(unsaved, layoutFields)))
    }
    if (!pages.value.some(({ ID }) => ID === Itemid.value)) showPage(before - 1)
    else if (!runItem0.value) chooseFirst()
  }

  /** Elements that were moved since they were last saved. */
  const moved = new Map<number, Item0>()
  let saving = Promise.resolve(true)

  /** Saves what was moved, after whatever is still being saved; answers whether all of it is stored. */
  function save(): Promise<boolean> {
    saving = saving.then(write)
    return saving
  }
  async function write() {
    const elements = [...moved.values()]
    if (!elements.length) return true
    moved.clear()
    writing = true
    const reply = await withoutSpinner(source.updateItem0positions(elements.map(positionBody))).catch(() => undefined) // told by then
    writing = false
    if (reply && isDone(reply)) return true
    // It stays to be saved with the next.
    for (const element of elements) if (!moved.has(element.ID)) moved.set(element.ID, element)
    if (reply) notifyError('更新失败！')
    return false
  }
  let writing = false
  const isSaved = () => !writing && !moved.size

  /** An element was moved. What is let go while another is being saved goes together with the next. */
  function keep(element: Item0) {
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
    chosen,
    hiddenitem0s,
    take,
    step,
    showPage,
    load,
    save,
    keep,
    isSaved,
  })
}
export type Design = ReturnType<typeof useDesign>
