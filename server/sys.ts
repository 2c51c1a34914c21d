import { type Sys, sys as blank, sysNodes } from '../records/sys'
import { voiceFamilies } from '../records/speech'
import type { House } from './house'
import {
  administrators,
  type Asker,
  authors,
  type Call,
  done,
  type Endpoints,
  everyone,
  idsOf,
  members,
  nest,
  refuse,
} from './endpoint'
import { foldersUnder, ownerOfFolder, ownRoots } from './folders'
import { actsFor } from './people'

/** Directories whose values are keys of services. */
const secret = [sysNodes.speechKeys, sysNodes.readingKeys, sysNodes.drawingKeys]

/** What stands in a folder and keeps it from being deleted. */
const contents = { sys: 'Pid', lesson: 'Classify', selectlesson: 'Treeid', picture: 'Sysid' }

/** What authors say of their folders, and administrators of every row. */
const folderFields = ['Pid', 'Title', 'Seq'] as const
const rowFields = [...folderFields, 'ID', 'Vstring', 'Vinteger', 'Valid', 'Dir', 'Deptid', 'Content'] as const

export function sysEndpoints(house: House): Endpoints {
  const { store, tables } = house
  const { syss } = tables

  /** The folders below one, for trees of lessons also with the headings above them. */
  function getFolders({ user, body, query }: Call): Sys[] {
    const root = Number(body.id) || 0
    const owner = ownerOfFolder(house, root)
    if (owner ? !actsFor(house, user, owner) : root < 1 && user.Role !== 1) refuse('没有权限！')
    const ids = foldersUnder(house, root).filter((id) => id !== root || query.includeparent === '1')
    const headings = [
      { ...blank, ID: -1, Title: '全部', Dir: 1 },
      { ...blank, ID: 0, Title: '未分类', Dir: 1 },
    ]
    return [...(query.other === '1' ? headings : []), ...nest<Sys>(syss.where({ ID: ids, Dir: 1 }))]
  }

  function valuesOf(user: Asker, nodes: number[]) {
    if (user.Role !== 1 && nodes.some((node) => secret.includes(node))) refuse('没有权限！')
    return syss.where({ Pid: nodes, Dir: 0 }, 'Pid, Seq, ID')
  }

  /** Administrators change the whole table, authors the folders in their own tree and their students'. */
  function checkFolder(user: Asker, id: number) {
    const owner = ownerOfFolder(house, id)
    if (user.Role !== 1 && !(owner && actsFor(house, user, owner))) refuse('没有权限！')
  }

  const formOf = (user: Asker, body: object) => syss.fields(body, user.Role === 1 ? rowFields : folderFields)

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
      const stays = row.Pid !== ownRoots && (!Pid || syss.get(Pid)) && ownerOfFolder(house, Pid) === ownerOfFolder(house, row.ID)
      if (!stays || foldersUnder(house, row.ID).includes(Pid)) refuse('不能移动到这个目录！')
    }
    return store.whole(() => {
      syss.update(row.ID, { ...form, Pid })
      const references = ['Classify', 'Treeid', 'Sysid', 'Usertree', 'Usertree2', 'sys.Pid']
      return syss.renumber(row.ID, ID, references) ? done() : refuse('ID已存在！')
    })
  }

  const remove = (user: Asker, ids: number[]) =>
    store.whole(() => {
      for (const row of syss.where({ ID: ids })) {
        checkFolder(user, row.ID)
        if (row.Pid === ownRoots) refuse('没有权限！')
        for (const [table, column] of Object.entries(contents))
          if (store.db.prepare(`SELECT 1 FROM "${table}" WHERE "${column}" = ?`).get(row.ID)) refuse('目录不为空，不能删除！')
      }
      return done(`已删除${syss.remove(ids)}条记录！`)
    })

  return {
    'sys/getsyss': { roles: everyone, answer: getFolders },
    'sys/getsyss1': {
      roles: administrators,
      answer: ({ user, body, query }) => {
        const rows = valuesOf(user, [Number(body.id)])
        return query.seq === '1' ? rows.toReversed() : rows
      },
    },
    'sys/getvaluesyss': { roles: everyone, answer: ({ user, body }) => valuesOf(user, idsOf(body.ids ?? body.id)) },
    // Clients ask for the families that need a service; the voices that need none are always there.
    'sys/getvoices': {
      roles: members,
      answer: ({ user, body }) => valuesOf(user, [...idsOf(body.ids), voiceFamilies.local]),
    },
    'sys/insertsys': { roles: authors, answer: insertSys },
    'sys/updatesys': { roles: authors, answer: updateSys },
    'sys/deletesys': { roles: authors, answer: ({ user, body }) => remove(user, idsOf(body.id)) },
    'sys/deletesyss': { roles: authors, answer: ({ user, body }) => remove(user, idsOf(body)) },
  }
}
