import { audioFolders, gridPictures, pictureFolders, voiceSamples } from '../../records/folders'
import type { Autree, Pictree } from '../../records/media'
import type { Body } from '../../records/record'
import { roles } from '../../records/user'
import { privateFoldersSql, type MediaTree } from '../access/media'
import type { ServerContext } from '../db/context'
import { administrators, type Call, done, type Endpoints, everyone, members, refuse } from '../http/endpoint'
import { nest } from '../db/nest'
import type { Keys } from '../http/values'

/** The ID of the virtual folder that lists the pictures of one lesson. */
export const lessonPicturesFolder = -2

/** The code refers to these folders by ID, so they can be neither renumbered nor deleted. */
const systemFolders = {
  pictree: [...Object.values(pictureFolders), gridPictures],
  autree: [...Object.values(audioFolders), voiceSamples],
}

/** Refuses to move a record into a folder that doesn't exist, where no list would show it. */
export function checkMove({ tables }: ServerContext, medium: 'picture' | 'audio', id: number, tid: unknown) {
  const [records, folders] = medium === 'picture' ? [tables.pictures, tables.pictrees] : [tables.audios, tables.autrees]
  const Tid = Number(tid) || 0
  if (Tid && Tid !== records.get(id)?.Tid && !folders.get(Tid)) refuse('没有找到目录！', 'Tid')
}

/**
 * The endpoints of one folder tree. Members read the open folders, and guests those of pictures, which they can put on the whiteboard;
 * administrators read and edit all of them.
 */
function treeEndpoints(context: ServerContext, group: 'pic' | 'au', tree: MediaTree): Endpoints {
  const { store, tables } = context
  const folders = tree === 'pictree' ? tables.pictrees : tables.autrees
  const records = tree === 'pictree' ? tables.pictures : tables.audios

  /** Returns a folder with its descendants, or the whole tree for the ID 0. */
  function getTrees({ user, body, query }: Call<Keys<'id'>, 'lessonid'>) {
    const hidden = new Set(
      user.Role === roles.administrator ? [] : (store.db.prepare(privateFoldersSql(tree)).pluck().all() as number[]),
    )
    const visible: (Pictree | Autree)[] = folders.where({}).filter(({ ID }) => !hidden.has(ID))
    const all = nest(visible)
    const root = Number(body.id)
    const trees = root ? visible.filter(({ ID }) => ID === root) : all
    // The virtual folder comes last, where the designer of lesson files looks for it.
    return Number(query.lessonid) ? [...trees, { ID: lessonPicturesFolder, Pid: 0, Title: '本课程图片' }] : trees
  }

  /** Refuses a parent that does not exist, or that is the folder `id0` itself or one of its descendants. */
  function checkParent(pid: unknown, id0 = 0) {
    for (let ancestor = Number(pid); ancestor; ancestor = (folders.get(ancestor) ?? refuse('没有找到父目录！', 'Pid')).Pid)
      if (ancestor === id0) refuse('目录不能放在自己下面！', 'Pid')
  }

  const editedFields = ({ pid, title, seq, vinteger }: Body<Pictree>) => ({ pid, title, seq, vinteger })

  function insert({ user, body }: Call<Body<Pictree>>) {
    checkParent(body.pid)
    return done('', { id: folders.insert({ ...folders.fields(editedFields(body)), Cid: user.ID }) })
  }

  function update({ user, body, query }: Call<Body<Pictree>, 'id0'>) {
    const id0 = Number(query.id0)
    const id = Number(body.id) || id0
    if (!folders.get(id0)) refuse('没有找到目录！')
    if (id !== id0 && systemFolders[tree].includes(id0)) refuse('这个目录的ID不能修改！', 'ID')
    checkParent(body.pid, id0)
    return store.transaction(() => {
      folders.update(id0, { ...folders.changes({ id: body.id, ...editedFields(body) }), Cid: user.ID })
      return folders.renumber(id0, id) ? done() : refuse('这个ID已被使用！', 'ID')
    })
  }

  function remove({ body }: Call<Keys<'id'>>) {
    const id = Number(body.id)
    if (systemFolders[tree].includes(id)) refuse('系统目录不能删除！')
    if (folders.where({ Pid: id }).length || records.where({ Tid: id }).length) refuse('请先清空目录！')
    return folders.remove([id]) ? done() : refuse('没有找到目录！')
  }

  return {
    [`${group}/get${tree}s`]: { roles: tree === 'pictree' ? everyone : members, handler: getTrees },
    [`${group}/insert${tree}`]: { roles: administrators, handler: insert },
    [`${group}/update${tree}`]: { roles: administrators, handler: update },
    [`${group}/delete${tree}`]: { roles: administrators, handler: remove },
  }
}

export const folderEndpoints = (context: ServerContext): Endpoints => ({
  ...treeEndpoints(context, 'pic', 'pictree'),
  ...treeEndpoints(context, 'au', 'autree'),
})
