import { numberLists, type Sys, sysNodes } from '../../records/sys'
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
  refuse,
} from '../http/endpoint'
import { idsOf, type Keys } from '../http/values'
import { folderTree, foldersUnder, nestsTooDeeply, ownerOfFolder, ownRoots } from '../db/folderTrees'
import { checkEditsFolder, checkReadsFolders, checkReadsValues } from '../access/sys'
import { roles } from '../../records/user'
import type { Body } from '../../records/record'
import { checkChangeable, checkRemovable } from './requiredRows'

/** The columns that refer to a folder, by table. A folder that is referred to can't be deleted. */
const folderReferences = { sys: 'Pid', lesson: 'Classify', selectlesson: 'Treeid', picture: 'Sysid' }

/** The fields that authors may set in their folders, and administrators in any row. */
const folderFields = ['Pid', 'Title', 'Seq'] as const
const rowFields = [...folderFields, 'ID', 'Vstring', 'Vinteger', 'Valid', 'Dir', 'Deptid', 'Content'] as const

/** The system table: option lists, settings, and the folders of lessons and favourites. */
export function sysEndpoints(context: ServerContext): Endpoints {
  const { store, tables } = context
  const { syss } = tables

  function getFolders({ user, body, query }: Call<Keys<'id'>, 'includeparent' | 'other'>): Sys[] {
    const root = Number(body.id) || 0
    checkReadsFolders(context, user, root)
    return folderTree(context, root, { withRoot: query.includeparent === '1', withHeadings: query.other === '1' })
  }

  function allValuesOf(user: Caller, nodes: number[]) {
    checkReadsValues(user, nodes)
    return syss.where({ Pid: nodes, Dir: 0 }, 'Pid, Seq, ID')
  }
  /** Only the table's editor sees values that are marked invalid. */
  const valuesOf = (user: Caller, nodes: number[]) => allValuesOf(user, nodes).filter(({ Valid }) => Valid)

  /** A directory stands at the top or in another directory, and a value always in one. */
  const isParentFor = (Dir: number, Pid: number) => Boolean(Pid ? syss.get(Pid)?.Dir : Dir)

  const writableFields = ({ Role }: Caller) => (Role === roles.administrator ? rowFields : folderFields)

  function insertSys({ user, body }: Call<Body<Sys>>) {
    const form = syss.fields(body, writableFields(user))
    checkEditsFolder(context, user, form.Pid ?? 0)
    if (form.ID && syss.isTaken(form.ID)) refuse('ID已存在！', 'ID')
    if (!isParentFor(form.Dir ?? 1, form.Pid ?? 0)) refuse('没有找到父目录！', 'Pid')
    if (nestsTooDeeply(context, 0, form.Pid ?? 0)) refuse('目录的层数太多！', 'Pid')
    const parent = syss.get(form.Pid ?? 0)
    return done('', { id: syss.insert({ Dir: 1, ...form, Cid: user.ID, Kidid: parent?.Kidid }) })
  }

  /** A directory may belong to no department, and the values of most lists need no number. */
  const optionalFields = ({ Dir, Pid }: Sys) =>
    Dir || [...numberLists, sysNodes.prices].includes(Pid) ? (['Deptid'] as const) : (['Deptid', 'Vinteger'] as const)

  function updateSys({ user, body, query }: Call<Body<Sys>, 'id0'>) {
    const row = syss.get(Number(query.id0 ?? body.id)) ?? refuse('记录不存在！')
    const { ID: typedID, Pid = row.Pid, ...form } = syss.changes(body, writableFields(user), optionalFields(row))
    const ID = typedID || row.ID
    checkEditsFolder(context, user, row.ID)
    checkChangeable(context, row, { ...form, ID, Pid })
    if (Pid !== row.Pid) {
      // A root can't be moved. A folder stays in its owner's tree, below a parent that exists and isn't inside the folder.
      const staysInTree =
        row.Pid !== ownRoots && isParentFor(row.Dir, Pid) && ownerOfFolder(context, Pid) === ownerOfFolder(context, row.ID)
      if (!staysInTree || foldersUnder(context, row.ID).includes(Pid)) refuse('不能移动到这个目录！', 'Pid')
      if (nestsTooDeeply(context, row.ID, Pid)) refuse('目录的层数太多！', 'Pid')
    }
    return store.transaction(() => {
      syss.update(row.ID, { ...form, Pid })
      if (!syss.renumber(row.ID, ID)) refuse('ID已存在！', 'ID')
      return done()
    })
  }

  const remove = (user: Caller, ids: number[]) =>
    store.transaction(() => {
      for (const row of syss.where({ ID: ids })) {
        checkEditsFolder(context, user, row.ID)
        if (row.Pid === ownRoots) refuse('没有权限！')
        checkRemovable(context, row)
        for (const [table, column] of Object.entries(folderReferences))
          if (store.db.prepare(`SELECT 1 FROM "${table}" WHERE "${column}" = ?`).get(row.ID)) refuse('目录不为空，不能删除！')
      }
      return done(`已删除${syss.remove(ids)}条记录！`)
    })

  return {
    'sys/getsyss': { roles: everyone, handler: getFolders },
    'sys/getsyss1': {
      roles: administrators,
      handler: ({ user, body, query }: Call<Keys<'id'>, 'seq'>) => {
        const rows = allValuesOf(user, [Number(body.id)])
        return query.seq === '1' ? rows.toReversed() : rows
      },
    },
    'sys/getvaluesyss': {
      roles: everyone,
      handler: ({ user, body }: Call<Keys<'id' | 'ids'>>) => valuesOf(user, idsOf(body.ids ?? body.id)),
    },
    // Clients request the voice families that need a service; the built-in voices are always added.
    'sys/getvoices': {
      roles: members,
      handler: ({ user, body }: Call<Keys<'id' | 'ids'>>) => valuesOf(user, [...idsOf(body.ids), voiceFamilies.local]),
    },
    'sys/insertsys': { roles: authors, handler: insertSys },
    'sys/updatesys': { roles: authors, handler: updateSys },
    'sys/deletesys': { roles: authors, handler: ({ user, body }: Call<Keys<'id'>>) => remove(user, idsOf(body.id)) },
    'sys/deletesyss': { roles: authors, handler: ({ user, body }) => remove(user, idsOf(body)) },
  }
}
