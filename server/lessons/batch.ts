import { type ElementLayout, layoutFields, withEffect } from '../../records/boxes'
import { answerKindOn } from '../../records/item'
import { answerKinds, type Item0, uses } from '../../records/item0'
import type { ServerContext } from '../db/context'
import { administrators, authors, type Call, done, type Endpoints, refuse } from '../http/endpoint'
import { idsOf, type Keys, number } from '../http/values'
import { addInPieces, type Destination, insertItemTrees, type ItemTree, readTrees } from './copies'
import { renumberByPosition } from './order'
import type { ItemBody } from './items'
import { isPageOf, listOf, newItem, setDependents } from './itemTree'
import { idsInRows, updateLayouts } from './layouts'
import { editsLesson, writableFields, lessonsBy, lessonsOf, mayChangeLessons } from '../access/lessons'
import { inBody, inQuery } from '../http/idReaders'
import { presentLessons } from './unfinished'

/** For each value of `what`, the start of the SQL condition that selects the items whose `Staytime` is set. */
const staytimeScopes: Record<string, string> = {
  lessonitem: 'Pid = 0 AND Lid',
  lessonitem0: 'Pid <> 0 AND Lid',
  item: 'ID',
  itemitem0: 'Pid',
  item0: 'ID',
}

/** More wrong answers than this don't fit on a child's screen. */
const maxWrongAnswers = 9
/** Creating this many elements takes a tenth of a second, during which all other requests wait. */
const maxNewElements = 1000

/** Endpoints that change many pages, questions, elements or answers at once. */
export function batchEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { items } = tables

  /** Updates the items whose `scope` column is one of the IDs. Returns how many changed. */
  function updateMany(fields: object, scope: string, ids: readonly number[]) {
    const columns = Object.keys(fields).map((column) => `"${column}" = @${column}`)
    if (!columns.length) return 0
    const sql = `UPDATE item SET ${columns.join()} WHERE ${scope} IN (SELECT value FROM json_each(@ids))`
    return store.db.prepare(sql).run({ ...fields, ids: JSON.stringify(ids) }).changes
  }

  /** Applies a style to the elements of pages that have the same answer kind. Where an effect goes along, it changes too. */
  function updateElements(style: Partial<Item0>, pages: readonly number[], answerKind: number) {
    type Row = ElementLayout & Pick<Item0, 'ID' | 'Correct'> & { PageType: number }
    const pageType = '(SELECT Type FROM item AS page WHERE page.ID = item.Pid) AS PageType'
    const sql = `SELECT ID, Correct, ${pageType}, ${layoutFields.join()} FROM item WHERE Pid IN (SELECT value FROM json_each(?))`
    const elements = store.db.prepare(sql).all(JSON.stringify(pages)) as Row[]
    const idsByChanges = new Map<string, number[]>()
    for (const element of elements.filter((each) => answerKindOn(each.PageType, each) === answerKind)) {
      const changes = JSON.stringify(withEffect(element, style))
      idsByChanges.set(changes, idsByChanges.get(changes) ?? [])
      idsByChanges.get(changes)!.push(element.ID)
    }
    const counts = [...idsByChanges].map(([changes, ids]) => updateMany(JSON.parse(changes), 'ID', ids))
    return counts.reduce((sum, count) => sum + count, 0)
  }

  /** Applies a style to pages. An element's style (with a `pid`) goes to the pages' elements of the same answer kind. */
  function applyStyle({ user, body, query }: Call<ItemBody, 'ids'>) {
    const { ID: _, Correct, ...style } = writableFields(user, items, body)
    const ids = idsOf(query.ids)
    const count = Number(body.pid) ? updateElements(style, ids, Correct ?? answerKinds.wrong) : updateMany(style, 'ID', ids)
    return count ? done() : refuse('没有可以更新的数据！')
  }

  function updateStaytimes({ user, body, query }: Call<unknown, 'staytime' | 'what'>) {
    const [ids, what = ''] = [idsOf(body), query.what]
    updateMany({ Staytime: Number(query.staytime) }, staytimeScopes[what] ?? refuse('参数错误！'), ids)
    const present = what.startsWith('lesson') ? presentLessons(context, user, ids) : items.ids({ ID: ids })
    return done('', { gone: ids.length - present.length })
  }

  /** Renumbers a page's elements by position: `seq1` chooses the top edge instead of the left, `seq2` descending order. */
  function updateOrder({ query }: Call<unknown, 'itemid' | 'seqfrom' | 'seqto' | 'seq1' | 'seq2'>) {
    const [page, from, to] = [query.itemid, query.seqfrom, query.seqto].map(Number) as [number, number, number]
    renumberByPosition(context, page, from, to, query.seq1 === '1' ? 'Top0' : 'Left0', query.seq2 === '1')
    return done()
  }

  function updatePositions({ user, body }: Call<ItemBody[]>) {
    updateLayouts(context, user, body)
    return done()
  }

  /** Sets which static elements of the page (`did`) appear with the element `id`. */
  function updateDependents({ body }: Call<Keys<'id' | 'pid' | 'did'>>) {
    setDependents(context, { ID: Number(body.id), Pid: Number(body.pid) }, idsOf(body.did))
    return done()
  }

  /** Creates one element per title, each in its place and with the other fields of the body. The client reads the last one's ID from `msg`. */
  function addItems({ user, body, query }: Call<ItemBody & Keys<'places'>, 'lid' | 'pid'>) {
    const [page, places] = [{ ID: 0, Lid: number(query.lid), Pid: number(query.pid) }, listOf(body.places)]
    if (!isPageOf(context, page.Pid, page.Lid)) refuse('页面不存在！')
    const titles = [body.title].flat()
    if (titles.length > maxNewElements) refuse(`一次最多新建${maxNewElements}个题目！`)
    const ids = titles.map((title, i) =>
      newItem(context, user, { ...writableFields(user, items, { ...body, ...places[i], title }), ...page }),
    )
    return done(String(ids.at(-1) ?? 0))
  }

  /**
   * Generates answers. With `fromwhat=item` each question gets a copy of itself as its right answer; otherwise it gets the
   * right answers of the other questions as wrong ones, starting with the next question. Titles it already has are skipped.
   */
  function generateAnswers({ user, body, query }: Call<unknown, 'fromwhat'>) {
    const ids = idsOf(body)
    const isRight = query.fromwhat === 'item'
    function checkedLesson() {
      const lessons = lessonsOf(context, ids)
      if (!mayChangeLessons(context, user, lessons)) refuse('没有权限修改该课程！')
      return lessons.length === 1 ? { Lid: lessons[0]!, Pid: 0 } : refuse('请选择同一课的题目！')
    }
    function* generate({ Lid }: Destination, lesson: number) {
      const voices = new Map(tables.lessonaudios.ids({ Lessonid: lesson }).map((id) => [id, id]))
      const sql = 'SELECT ID, Pid, Title, Static, Correct FROM item WHERE Lid = ? ORDER BY Seq, ID'
      const rows = store.db.prepare(sql).all(lesson) as Pick<Item0, 'ID' | 'Pid' | 'Title' | 'Static' | 'Correct'>[]
      const withAnswers = new Map(rows.map((row) => [row.ID, { ...row, answers: [] as typeof rows }]))
      for (const row of rows) withAnswers.get(row.Pid)?.answers.push(row)
      const questions = ids.flatMap((id) => withAnswers.get(id) ?? []).filter(({ Pid }) => !Pid)
      const rightAnswers = questions.map(({ answers }) =>
        answers.filter(({ Static, Correct }) => Static === uses.dynamic && Correct === answerKinds.right),
      )
      for (const [i, question] of questions.entries()) {
        const titles = new Set(question.answers.map(({ Title }) => Title))
        const sources = isRight ? [question] : [...rightAnswers.slice(i + 1), ...rightAnswers.slice(0, i)].flat()
        const missing = sources.filter(({ Title }) => !titles.has(Title) && titles.add(Title)).slice(0, maxWrongAnswers)
        const trees = readTrees(
          context,
          missing.map(({ ID }) => ID),
        )
        yield* insertItemTrees(context, user, generated(trees), { Lid, Pid: question.ID, Seq: 0 }, voices)
      }
    }
    function* generated(trees: Iterable<ItemTree>) {
      for (const tree of trees)
        yield isRight
          ? { ...tree, itemvs: [], Content: '', Autxt0: '', Aufilename0: '', Static: uses.dynamic, Correct: answerKinds.right }
          : { ...tree, Correct: answerKinds.wrong }
    }
    return addInPieces(context, checkedLesson, generate, () => done())
  }

  return {
    'lesson/updateitemall': editsLesson(context, lessonsBy(context, inQuery('ids')), applyStyle),
    'lesson/updateitemseq': editsLesson(context, lessonsBy(context, inQuery('itemid')), updateOrder),
    'lesson/updateitemdid': editsLesson(context, lessonsBy(context, inBody('pid')), updateDependents),
    'lesson/createitem0': { roles: authors, handler: generateAnswers },
    'item/additems': editsLesson(context, inQuery('lid'), addItems),
    'item/updateitem0positions': editsLesson(
      context,
      lessonsBy(context, ({ body }: Call<ItemBody[]>) => idsInRows(body)),
      updatePositions,
    ),
    'item/updatestaytimes': { roles: administrators, handler: updateStaytimes },
  }
}
