import type { ServerContext } from '../db/context'
import { administrators, type Call, done, type Endpoints, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { insertItemTrees, type ItemTree, readItemTrees } from './copies'
import { renumberByPosition } from './order'
import { newItem } from './itemTree'
import { editsLesson, writableFields, inBody, inQuery, lessonsBy, lessonsOf, listed } from '../access/lessons'

/** Which items take an interval, by the name that requests give to the choice. */
const scopes: Record<string, string> = {
  lessonitem: 'Pid = 0 AND Lid',
  lessonitem0: 'Pid <> 0 AND Lid',
  item: 'ID',
  itemitem0: 'Pid',
  item0: 'ID',
}

/** More don't fit on a child's screen. */
const wrongAnswers = 9
/** Elements made at once: it takes a tenth of a second, while everybody else waits. */
const mostTitles = 1000

/** Changes to many pages, questions, elements or answers at once. */
export function batchEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { items } = tables

  /** Writes fields into all items whose `scope` is one of the IDs; answers how many there were. */
  function update(fields: object, scope: string, ids: readonly number[], Correct?: number) {
    const columns = Object.keys(fields).map((column) => `"${column}" = @${column}`)
    if (!columns.length) return 0
    const same = Correct === undefined ? '' : 'AND Correct = @like'
    const sql = `UPDATE item SET ${columns.join()} WHERE ${scope} IN (SELECT value FROM json_each(@ids)) ${same}`
    return store.db.prepare(sql).run({ ...fields, ids: JSON.stringify(ids), like: Correct }).changes
  }

  /** One style for pages, or with a `pid` for those elements of pages that are as right or wrong as the one it comes from. */
  function updateAll({ user, body, query }: Call) {
    const { ID: _, Correct, ...style } = writableFields(user, items, body)
    const ids = idsOf(query.ids)
    const count = Number(body.pid) ? update(style, 'Pid', ids, Correct ?? 0) : update(style, 'ID', ids)
    return count ? done() : refuse('没有可以更新的数据！')
  }

  function updateStaytimes({ body, query }: Call) {
    update({ Staytime: Number(query.staytime) }, scopes[query.what ?? ''] ?? refuse('参数错误！'), idsOf(body))
    return done()
  }

  function updateOrder({ query }: Call) {
    const [page, from, to] = [query.itemid, query.seqfrom, query.seqto].map(Number) as [number, number, number]
    renumberByPosition(context, page, from, to, query.seq1 === '1' ? 'Top0' : 'Left0', query.seq2 === '1')
    return done()
  }

  /** Elements just deleted may still be among those that the designer sends: they are passed over. */
  function updatePositions({ user, body }: Call) {
    for (const box of body) items.update(Number(box.id), writableFields(user, items, box))
    return done()
  }

  /** The static elements of a page that an element makes appear are those listed, and no others. */
  function updateDependents({ body }: Call) {
    const [id, dependents] = [Number(body.id), new Set(idsOf(body.did))]
    for (const { ID, Mid } of items.where({ Pid: Number(body.pid), Static: 1 })) {
      const others = idsOf(Mid).filter((master) => master !== id)
      items.update(ID, { Mid: (dependents.has(ID) ? [...others, id] : others).join() })
    }
    return done()
  }

  /** One element for each title, like the element that comes with them. The client selects the last one by `msg`. */
  function addItems({ user, body, query }: Call) {
    const like = { ...writableFields(user, items, body), ID: 0, Lid: Number(query.lid), Pid: Number(query.pid) || 0 }
    if (lessonsOf(context, [like.Pid])[0] !== like.Lid) refuse('页面不存在！')
    const titles: string[] = [body.title].flat()
    if (titles.length > mostTitles) refuse(`一次最多新建${mostTitles}个题目！`)
    const ids = titles.map((Title) => newItem(context, user, { ...like, Title }))
    return done(String(ids.at(-1) ?? 0))
  }

  /**
   * Makes answers for questions: from each question its right answer, or from the right answers of the questions that
   * follow it in the list some wrong ones. What a question has already is not made again.
   */
  function makeAnswers({ user, body, query }: Call) {
    const questions = readItemTrees(context, idsOf(body)).filter((question) => !question.Pid)
    const voices = new Map(tables.lessonaudios.ids({ Lessonid: Number(query.lid) }).map((id) => [id, id]))
    const isRight = query.fromwhat === 'item'
    questions.forEach((question, i) => {
      const others = [...questions.slice(i + 1), ...questions.slice(0, i)].flatMap(({ itemvs }) => itemvs!)
      const answers: ItemTree[] = isRight
        ? [{ ...question, itemvs: [], Content: '', Autxt0: '', Aufilename0: '', Static: 0 }]
        : others.filter(({ Static, Correct }) => !Static && Correct === 1)
      const present = new Set(question.itemvs!.map(({ Title }) => Title))
      const missing = answers.filter(({ Title }) => !present.has(Title) && present.add(Title)).slice(0, wrongAnswers)
      const made = missing.map((handler) => ({ ...handler, Correct: Number(isRight) }))
      insertItemTrees(context, user, made, { Lid: question.Lid as number, Pid: question.ID, Seq: 0 }, voices)
    })
    return done()
  }

  return {
    'lesson/updateitemall': editsLesson(context, lessonsBy(context, inQuery('ids')), updateAll),
    'lesson/updateitemseq': editsLesson(context, lessonsBy(context, inQuery('itemid')), updateOrder),
    'lesson/updateitemdid': editsLesson(context, lessonsBy(context, inBody('pid')), updateDependents),
    'lesson/createitem0': editsLesson(context, lessonsBy(context, listed), makeAnswers),
    'item/additems': editsLesson(context, inQuery('lid'), addItems),
    'item/updateitem0positions': editsLesson(
      context,
      ({ body }) => lessonsOf(context, idsOf(body.map(({ id }: { id: unknown }) => id))),
      updatePositions,
    ),
    'item/updatestaytimes': { roles: administrators, handler: updateStaytimes },
  }
}
