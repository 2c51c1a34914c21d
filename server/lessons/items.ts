import type { ServerContext } from '../db/context'
import { authors, type Call, done, type Endpoints, everyone, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { copyItems, inLesson, onPage, type DestinationReader } from './copies'
import { replaceIDInLists } from './order'
import { childrenOf, newBackground, newItem, relink, removeItems } from './itemTree'
import {
  editsLesson,
  writableFields,
  visibleToStudent,
  inBody,
  inQuery,
  lessonsBy,
  lessonsOf,
  listed,
  mayChange,
  mayCopy,
  mayPlay,
} from '../access/lessons'
import { itemsForReply } from './replies'
import { takeMedia } from './reuseMedia'

/** Pages and questions, and the elements and answers that belong to them: to the store they are one kind of record. */
export function itemEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { items, audios, lessons } = tables

  function getItems({ user, body, query }: Call) {
    const { id, title, content, correct, lid, pid, adate } = body
    if (!id && !lid && !pid) return []
    const filter = { id, title, content, correct, lid, pid, adate }
    const rows = items.search(filter, query.seq === '1' ? 'Seq DESC, ID DESC' : undefined)
    if (!mayPlay(context, user, [...new Set(rows.map(({ Lid }) => Lid))])) refuse('没有权限使用该课程！')
    return itemsForReply(context, visibleToStudent(context, user, rows))
  }

  function insertItem({ user, body, query }: Call) {
    const form = writableFields(user, items, body)
    const [Lid, Pid] = [Number(body.lid), Number(body.pid) || 0]
    if (!lessons.get(Lid) || (Pid && items.get(Pid)?.Lid !== Lid)) refuse('课程或页面不存在！')
    if (form.ID && items.get(form.ID)) refuse('ID已存在！')
    const id = newItem(context, user, { Pointspeed: query.pointspeed, ...form, Lid, Pid })
    if (query.createitem0 === 'true' && !Pid) newBackground(context, user, items.get(id)!)
    takeMedia(context, id, query)
    return done('', { id })
  }

  function updateItem({ user, body, query }: Call) {
    const item = items.get(Number(query.id0)) ?? refuse('记录不存在！')
    const form = writableFields(user, items, body)
    items.update(item.ID, form)
    if (body.autxt !== undefined) audios.update(item.Auid, { Txt: body.autxt })
    if (body.autxt0 !== undefined) audios.update(item.Auid0, { Txt: body.autxt0 })
    takeMedia(context, item.ID, query)
    if (form.ID) renumber(item.ID, form.ID)
    return done()
  }

  /** Gives an item another ID. Its elements follow, and so do those of its page that name it. */
  function renumber(from: number, to: number) {
    if (!items.renumber(from, to, ['item.Pid'])) refuse('ID已存在！')
    replaceIDInLists(context, 'selectlesson', 'Itemids', from, to)
    const { Pid } = items.get(to)!
    if (Pid) relink(context, childrenOf(context, [Pid]), new Map([[from, to]]))
  }

  function deleteItems({ body }: Call) {
    removeItems(context, idsOf(body))
    return done('删除成功！')
  }

  function emptyItems({ body }: Call) {
    removeItems(context, childrenOf(context, idsOf(body)))
    return done('删除成功！')
  }

  /** Copies pages into a lesson, or elements onto a page. The client looks for the first copy's ID in `msg`. */
  function copy(call: Call, target: DestinationReader) {
    const [ids, place] = [idsOf(call.body), target(context, call)]
    if (!mayChange(context, call.user, [place.Lid]) || !mayCopy(context, call.user, lessonsOf(context, ids)))
      refuse('没有权限复制！')
    const id = copyItems(context, call.user, ids, place).get(ids[0]!)
    if (!id) refuse('没有可以复制的项目！')
    return done(String(id), { id })
  }

  return {
    'lesson/getitems': { roles: everyone, handler: getItems },
    'lesson/insertitem': editsLesson(context, inBody('lid'), insertItem),
    'lesson/updateitem': editsLesson(context, lessonsBy(context, inQuery('id0')), updateItem),
    'lesson/deleteitems': editsLesson(context, lessonsBy(context, listed), deleteItems),
    'lesson/deleteitem0s': editsLesson(context, lessonsBy(context, listed), emptyItems),
    'lesson/copyitem': { roles: authors, handler: (call) => store.transaction(() => copy(call, inLesson)) },
    'lesson/copyitem0': { roles: authors, handler: (call) => store.transaction(() => copy(call, onPage)) },
  }
}
