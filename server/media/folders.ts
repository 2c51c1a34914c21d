import { audioFolders, pictureFolders } from '../../records/folders'
import type { Autree, Pictree } from '../../records/media'
import type { House } from '../app'
import { administrators, type Call, done, type Endpoints, members, refused } from '../endpoint'
import { closed, lessonFolder, type Trees } from './whose'

/** Folders that the system finds by their number. */
const fixed = { pictree: Object.values(pictureFolders), autree: Object.values(audioFolders) }

/** The folder trees of pictures and of sounds: everybody chooses from the open ones, administrators keep them. */
function treeEndpoints(house: House, group: string, tree: Trees): Endpoints {
  const { store, tables } = house
  const folders = tree === 'pictree' ? tables.pictrees : tables.autrees
  const records = tree === 'pictree' ? tables.pictures : tables.audios

  /** Folders under `id` with itself, or the whole tree for 0. Those with other people's records are for administrators. */
  function getTrees({ user, body, query }: Call) {
    const hidden = new Set(user.Role === 1 ? [] : (store.db.prepare(closed(tree)).pluck().all() as number[]))
    const all = new Map<number, Pictree | Autree>()
    for (const folder of folders.where({})) if (!hidden.has(folder.ID)) all.set(folder.ID, { ...folder, children: [] })
    for (const folder of all.values()) (all.get(folder.Pid)?.children as object[] | undefined)?.push(folder)
    const root = Number(body.id) || 0
    const shown = [...all.values()].filter((folder) => (root ? folder.ID === root : !folder.Pid))
    return tree === 'pictree' && Number(query.lessonid) ? [...shown, { ...ownFolder }] : shown
  }

  function insert({ user, body }: Call) {
    const { pid, title, seq, vinteger } = body
    return done('', { id: folders.insert({ pid, title, seq, vinteger, cid: user.ID }) })
  }

  function update({ user, body, query }: Call) {
    const id0 = Number(query.id0)
    const { pid, title, seq, vinteger } = body
    const id = Number(body.id) || id0
    if (!folders.get(id0)) return refused('没有找到目录！')
    if (id !== id0 && (folders.get(id) || fixed[tree].includes(id0))) return refused('这个目录的ID不能修改！')
    for (let above = Number(pid); above; above = folders.get(above)?.Pid ?? 0)
      if (above === id0) return refused('目录不能放在自己下面！')
    store.whole(() => {
      folders.update(id0, { id, pid, title, seq, vinteger, cid: user.ID })
      if (id === id0) return
      for (const folder of folders.where({ Pid: id0 })) folders.update(folder.ID, { pid: id })
      for (const record of records.where({ Tid: id0 })) records.update(record.ID, { tid: id })
    })
    return done()
  }

  function remove({ body }: Call) {
    const id = Number(body.id)
    if (fixed[tree].includes(id)) return refused('系统目录不能删除！')
    if (folders.where({ Pid: id }).length || records.where({ Tid: id }).length) return refused('请先清空目录！')
    return folders.remove([id]) ? done() : refused('没有找到目录！')
  }

  return {
    [`${group}/get${tree}s`]: { roles: members, answer: getTrees },
    [`${group}/insert${tree}`]: { roles: administrators, answer: insert },
    [`${group}/update${tree}`]: { roles: administrators, answer: update },
    [`${group}/delete${tree}`]: { roles: administrators, answer: remove },
  }
}

const ownFolder: Pictree = { ID: lessonFolder, Pid: 0, Cid: 0, Title: '本课程图片', Seq: 0, Vinteger: 0, children: [] }

export const folderEndpoints = (house: House): Endpoints => ({
  ...treeEndpoints(house, 'pic', 'pictree'),
  ...treeEndpoints(house, 'au', 'autree'),
})
