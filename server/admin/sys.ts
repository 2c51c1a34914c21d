import { type Sys, sys as blank, sysNodes } from '../../records/sys'
import { voiceFamilies } from '../../records/speech'
import type { ServerContext } from '../db/context'
import {
  administrators,
  type Caller,
  authors,
  type Call,
  done,
  type Endpoints,
  everyone,
  members,
  nest,
  refuse,
} from '../http/endpoint'
import { idsOf } from '../http/values'
import { foldersUnder, ownerOfFolder, ownRoots } from '../access/folders'
import { actsFor } from '../access/users'

/** Directories whose values are keys of services. */
const secret = [sysNodes.speechKeys, sysNodes.readingKeys, sysNodes.drawingKeys]

/** What stands in a folder and keeps it from being deleted. */
const contents = { sys: 'Pid', lesson: 'Classify', selectlesson: 'Treeid', picture: 'Sysid' }

/** What authors say of their folders, and administrators of every row. */
const folderFields = ['Pid', 'Title', 'Seq'] as const
const rowFields = [...folderFields, 'ID', 'Vstring', 'Vinteger', 'Valid', 'Dir', 'Deptid', 'Content'] as const

export function sysEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { syss } = tables

  /** The folders below one, for trees of lessons also with the headings above them. */
  function getFolders({ user, body, query }: Call): Sys[] {
    const root = Number(body.id) || 0
    const owner = ownerOfFolder(context, root)
    if (owner ? !actsFor(context, user, owner) : root < 1 && user.Role !== 1) refuse('没有权限！')
    const ids = foldersUnder(context, root).filter((id) => id !== root || query.includeparent === '1')
    const headings = [
      { ...blank, ID: -1, Title: '全部', Dir: 1 },
      { ...blank, ID: 0, Title: '未分类', Dir: 1 },
    ]
    return [...(query.other === '1' ? headings : []), ...nest<Sys>(syss.where({ ID: ids, Dir: 1 }))]
  }

  function valuesOf(user: Caller, nodes: number[]) {
    if (user.Role !== 1 && nodes.some((node) => secret.includes(node))) refuse('没有权限！')
    return syss.where({ Pid: nodes, Dir: 0 }, 'Pid, Seq, ID')
  }

  /** Administrators change the whole table, authors the folders in their own tree and their students'. */
  function checkFolder(user: Caller, id: number) {
    const owner = ownerOfFolder(context, id)
    if (user.Role !== 1 && !(owner && actsFor(context, user, owner))) refuse('没有权限！')
  }

  const formOf = (user: Caller, body: object) => syss.fields(body, user.Role === 1 ? rowFields : folderFields)

  function insertSys({ user, body }: Call) {
    const form = formOf(user, body)
    checkFolder(user, form.Pid ?? 0)
    if (form.ID && syss.get(form.ID)) refuse('ID已存在！')
    const parent = form.Pid ? (syss.get(form.Pid) ?? refuse('没有找到父目录！')) : undefined
    return done('', { id: syss.insert({ Dir: 1, ...form, Cid: user.ID, Kidid: parent?.Kidid }) })
  }

  function updateSys({ user, body, query }: Call) {
    const row = syss.get(Number(query.id0 ?? body.id)) ?? refuse('记录不存在！')
    const { ID = row.ID, Pid = row.Pid, ...form } = formOf(user, body)
    checkFolder(user, row.ID)
    if (Pid !== row.Pid) {
      // A root stays one, a folder stays in its tree, and none gets into itself or out of sight.
      const stays =
        row.Pid !== ownRoots && (!Pid || syss.get(Pid)) && ownerOfFolder(context, Pid) === ownerOfFolder(context, row.ID)
      if (!stays || foldersUnder(context, row.ID).includes(Pid)) refuse('不能移动到这个目录！')
    }
    return store.transaction(() => {
      syss.update(row.ID, { ...form, Pid })
      const references = ['Classify', 'Treeid', 'Sysid', 'Usertree', 'Usertree2', 'sys.Pid']
      return syss.renumber(row.ID, ID, references) ? done() : refuse('ID已存在！')
    })
  }

  const remove = (user: Caller, ids: number[]) =>
    store.transaction(() => {
      for (const row of syss.where({ ID: ids })) {
        checkFolder(user, row.ID)
        if (row.Pid === ownRoots) refuse('没有权限！')
        for (const [table, column] of Object.entries(contents))
          if (store.db.prepare(`SELECT 1 FROM "${table}" WHERE "${column}" = ?`).get(row.ID)) refuse('目录不为空，不能删除！')
      }
      return done(`已删除${syss.remove(ids)}条记录！`)
    })

  return {
    'sys/getsyss': { roles: everyone, handler: getFolders },
    'sys/getsyss1': {
      roles: administrators,
      handler: ({ user, body, query }) => {
        const rows = valuesOf(user, [Number(body.id)])
        return query.seq === '1' ? rows.toReversed() : rows
      },
    },
    'sys/getvaluesyss': { roles: everyone, handler: ({ user, body }) => valuesOf(user, idsOf(body.ids ?? body.id)) },
    // Clients ask for the families that need a service; the voices that need none are always there.
    'sys/getvoices': {
      roles: members,
      handler: ({ user, body }) => valuesOf(user, [...idsOf(body.ids), voiceFamilies.local]),
    },
    'sys/insertsys': { roles: authors, handler: insertSys },
    'sys/updatesys': { roles: authors, handler: updateSys },
    'sys/deletesys': { roles: authors, handler: ({ user, body }) => remove(user, idsOf(body.id)) },
    'sys/deletesyss': { roles: authors, handler: ({ user, body }) => remove(user, idsOf(body)) },
  }
}
