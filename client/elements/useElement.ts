import { computed, proxyRefs, reactive, ref, shallowRef, watch } from 'vue'
import type { Item } from '../../records/item'
import { type Item0, item0, item0ReplyFields, uses } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { fieldsOf, isDone, type ServerReply } from '../../records/record'
import { common } from '../core/common'
import { useLessonSource } from '../core/lessonSource'
import { notifyError, notifyResult } from '../kit/messages'
import { useQuestion } from '../kit/question'
import { freeTop, pageHeightOf, type ElementLayout, layoutFields, positionBody, growToFit } from './boxes'
import { beginAnew, boxes, insertBody, newForm, pick, toForm, updateBody } from './form'
import { elementContext } from './context'

/** Titles of the lesson that a new one can take over, with what they say and show. */
export type Titled = Pick<Item0, 'ID' | 'Title' | 'Autxt' | 'Autxt0' | 'Aufilename' | 'Aufilename0'> &
  Pick<Item0, 'Pictitle' | 'Pictype' | 'Picfilename' | 'Piclinkid'>

/** What the dialog is asked about. What may change while it is open, such as by a reload, is given as a getter. */
export interface Opening {
  readonly lesson: Lesson
  /** the page or question that it belongs to */
  readonly page: Item
  /**
   * All that belongs to the page, also what no list shows at the moment. While boxes are moved they move in these records,
   * so whoever draws them shows it at once; they go back unless they are saved.
   */
  readonly elements: readonly Item0[]
  /** the one to edit; without it a new one is made */
  element?: Item0
  /** A new one comes after this and is like it; without it, it is the first and like the one edited last. */
  after?: Item0
  /** A copy to be pasted: the new one takes its texts and places over, and within its lesson its media. */
  pasted?: Item0
  /** others wait to be edited: 暂存 goes on to them */
  more?: boolean
  /** voice version that is spoken in, 0 the default voice */
  lessonaudioid?: number
  /** the lesson's questions and answers, where their titles can be taken over */
  titles?: { questions: readonly Titled[]; answers: readonly Titled[] }
}

const rewards: Record<number, string> = { [uses.star]: '★', [uses.medal]: '奖' }

const media = [...fieldsOf(item0ReplyFields), 'Auid', 'Auid0', 'Picid', 'Picid1', 'Vtid'] as const
const texts: string[] = ['Autxt', 'Autxt0']
const files = media.filter((field) => !texts.includes(field))

/** An element under edit, from its opening to its saving. `reload` has its host read lesson and page again. */
export function useElement(reload: () => unknown) {
  const source = useLessonSource()
  /** answers the ID of what was saved, 0 when it was deleted */
  const question = useQuestion<number>()
  const asked = shallowRef<Opening>()
  const form = reactive(newForm())
  const place = computed(() => elementContext(asked.value!.lesson, asked.value!.page))
  /** media of a title taken over, which the server copies */
  const taken = ref<Partial<Titled>>({})

  /** What would be saved had nothing been typed. */
  let untouched = ''
  const content = () => JSON.stringify(updateBody(form))

  /** How the elements stood when they were last read or saved. */
  let stood = new Map<number, ElementLayout>()
  const remember = () => (stood = new Map(asked.value!.elements.map((element) => [element.ID, pick(element, layoutFields)])))
  const changed = (element: Item0) => layoutFields.filter((field) => element[field] !== stood.get(element.ID)?.[field])
  const moved = () => asked.value!.elements.filter((element) => changed(element).length > 0)
  const drawn = () => asked.value?.elements.find(({ ID }) => ID === form.ID0)
  watch(
    () => pick(form, layoutFields),
    (now) => Object.assign(drawn() ?? {}, now),
  )

  /** A new text never runs out of its box. */
  watch(
    () => form.Title,
    (text) => {
      const isTyped = text && text !== asked.value!.pasted?.Title
      if (isTyped && !form.ID0 && place.value.placed && !form.Txtpic) Object.assign(form, growToFit(text, form))
    },
  )

  /** Of a new star or medal nobody need say what it looks like. */
  watch(
    () => form.Static,
    (use, before) => {
      if (form.ID0 || (form.Title && form.Title !== rewards[before])) return
      const reward = rewards[use]
      if (reward || form.Title) Object.assign(form, { Title: reward ?? '', Fcolor0: reward ? '#F2A900' : item0.Fcolor0 })
    },
  )

  function edit(element: Item0) {
    Object.assign(form, toForm(element, asked.value!.elements))
    begin()
  }
  function begin() {
    if (place.value.judged && form.Correct === 2) form.Correct = 1
    taken.value = {}
    untouched = content()
  }

  /** The new one says and shows what another of the lesson does. */
  function takeOver(title: Titled) {
    Object.assign(form, pick(title, ['Title', 'Autxt', 'Autxt0', 'Pictitle', 'Pictype', 'Picfilename']))
    taken.value = title
  }

  async function open(opening: Opening) {
    asked.value = opening
    remember()
    const { element, after, pasted, lesson, page } = opening
    if (element) edit(element)
    else {
      const like = pasted ?? after
      if (like) Object.assign(form, toForm(like))
      const copied = pasted && pick(pasted, ['Title', 'Content', 'Static', 'Fcolor0', ...boxes])
      const Seq = after ? after.Seq + 5 : 0
      beginAnew(form, place.value, page.Bgheight, { Lid: lesson.ID, Pid: page.ID, Seq, ...copied })
      if (place.value.placed && !pasted) form.Top0 = freeTop(form.Top0, form.Height0, opening.elements, pageHeightOf(page))
      begin()
      if (pasted?.Lid === lesson.ID) takeOver(pasted)
    }
    const answer = await question.ask()
    if (typeof answer === 'string') for (const one of moved()) Object.assign(one, stood.get(one.ID))
    return answer
  }

  /** Reads the host's records again. What is still to be saved of this and other elements stays. */
  async function refresh() {
    const unsaved = new Map(moved().map((element) => [element.ID, pick(element, changed(element))]))
    await reload()
    remember()
    for (const element of asked.value!.elements) Object.assign(element, unsaved.get(element.ID))
    const stored = drawn()
    if (stored) Object.assign(form, pick(stored, files))
    return stored
  }

  const copies = () => {
    const { Aufilename: aufilename, Aufilename0: aufilename0, Picfilename: picfilename, Piclinkid: piclinkid } = taken.value
    return { aufilename, aufilename0, picfilename, piclinkid }
  }

  async function write(): Promise<ServerReply> {
    const others = moved().filter(({ ID }) => ID !== form.ID0)
    const placed = others.length ? await source.updateItem0positions(others.map(positionBody)) : { code: 0 }
    if (!isDone(placed)) return placed
    const saved = await source.updateItem(updateBody(form), form.ID0, copies())
    if (!isDone(saved)) return saved
    form.ID0 = Number(form.ID) || form.ID0
    if (!place.value.onPage || form.Static !== uses.dynamic) return saved
    const { ID0: id, Pid: pid, Lid: lid, Did } = form
    return source.updateItemdid({ id, pid, lid, cid: common.userID, did: Did.join() })
  }

  /** Saves the element with all that was moved on its page, and says how it went. */
  async function save(): Promise<boolean> {
    if (!form.Title) {
      notifyError('请填写内容！')
      return false
    }
    const isNew = !form.ID0
    const reply = isNew ? await source.insertItem(insertBody(form), false, copies()) : await write()
    if (!notifyResult(reply, isNew ? '新建' : '更新')) return false
    if (isNew) form.ID0 = reply.id ?? 0
    taken.value = {}
    untouched = content()
    remember()
    return true
  }

  /** Goes on to another element of the page. Nothing typed is lost on the way. */
  async function goTo(id: number) {
    if (content() !== untouched && !(await save())) return
    const element = asked.value!.elements.find(({ ID }) => ID === id)
    if (element) edit(element)
  }

  return proxyRefs({ source, question, asked, form, place, takeOver, open, save, refresh, goTo })
}
export type Editing = ReturnType<typeof useElement>
