import { audioFolders, gridPictures, pictureFolders, voiceSamples } from '../../records/folders'
import type { Autree, Pictree } from '../../records/media'
import type { ServerContext } from '../db/context'
import { administrators, type Call, done, type Endpoints, members, nest, refuse } from '../http/endpoint'
import { closed, type Trees } from '../access/media'

/** Stands in the tree for a lesson's own pictures. */
export const lessonFolder = -2

/** Folders that the system finds by their number. */
const fixed = {
  pictree: [...Object.values(pictureFolders), gridPictures],
  autree: [...Object.values(audioFolders), voiceSamples],
}

/** A tree of folders: everybody chooses from the open ones, administrators keep them. */
function treeEndpoints(context: ServerContext, group: string, tree: Trees): Endpoints {
  const { store, tables } = context
  const folders = tree === 'pictree' ? tables.pictrees : tables.autrees
  const records = tree === 'pictree' ? tables.pictures : tables.audios

  /** A folder with all below it, or the whole tree for 0. */
  function getTrees({ user, body, query }: Call) {
    const hidden = new Set(user.Role === 1 ? [] : (store.db.prepare(closed(tree)).pluck().all() as number[]))
    const open: (Pictree | Autree)[] = folders.where({}).filter(({ ID }) => !hidden.has(ID))
    const all = nest(open)
    const root = Number(body.id)
    const shown = root ? open.filter(({ ID }) => ID === root) : all
    // Last, where the designer of lesson files looks for it.
    return Number(query.lessonid) ? [...shown, { ID: lessonFolder, Pid: 0, Title: '本课程图片' }] : shown
  }

  /** Every folder hangs on one that is there, and none in itself. */
  function checkParent(pid: unknown, id0 = 0) {
    for (let above = Number(pid); above; above = (folders.get(above) ?? refuse('没有找到父目录！')).Pid)
      if (above === id0) refuse('目录不能放在自己下面！')
  }

  function insert({ user, body }: Call) {
    const { pid, title, seq, vinteger } = body
    checkParent(pid)
    return done('', { id: folders.insert({ pid, title, seq, vinteger, cid: user.ID }) })
  }

  function update({ user, body, query }: Call) {
    const id0 = Number(query.id0)
    const id = Number(body.id) || id0
    const { pid, title, seq, vinteger } = body
    if (!folders.get(id0)) refuse('没有找到目录！')
    if (id !== id0 && fixed[tree].includes(id0)) refuse('这个目录的ID不能修改！')
    checkParent(pid, id0)
    return store.transaction(() => {
      folders.update(id0, { pid, title, seq, vinteger, cid: user.ID })
      return folders.renumber(id0, id, [`${tree}.Pid`, `${records.name}.Tid`]) ? done() : refuse('这个ID已被使用！')
    })
  }

  function remove({ body }: Call) {
    const id = Number(body.id)
    if (fixed[tree].includes(id)) refuse('系统目录不能删除！')
    if (folders.where({ Pid: id }).length || records.where({ Tid: id }).length) refuse('请先清空目录！')
    return folders.remove([id]) ? done() : refuse('没有找到目录！')
  }

  return {
    [`${group}/get${tree}s`]: { roles: members, handler: getTrees },
    [`${group}/insert${tree}`]: { roles: administrators, handler: insert },
    [`${group}/update${tree}`]: { roles: administrators, handler: update },
    [`${group}/delete${tree}`]: { roles: administrators, handler: remove },
  }
}

export const folderEndpoints = (context: ServerContext): Endpoints => ({
  ...treeEndpoints(context, 'pic', 'pictree'),
  ...treeEndpoints(context, 'au', 'autree'),
})
