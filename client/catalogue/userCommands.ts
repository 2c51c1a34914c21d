import { isDone, type ServerReply } from '../../records/record'
import type { Sys } from '../../records/sys'
import { copyLesson, deleteLessons, moveLesson } from '../core/api/lesson'
import { deleteSelectlessons, insertSelectlesson, moveSelectlesson } from '../core/api/selectlesson'
import { common } from '../core/common'
import { askAbout, notifyError, notifySuccess } from '../kit/messages'
import { downloadLessons } from '../lessons/lessonFile'
import { exportLabel } from '../lessons/exportFile'
import { mayTake } from '../lessons/protected'
import type { CatalogueLesson } from './catalogueLessons'
import type { Shelf } from './userShelves'

/** What an author can do with the lessons that he ticked. */
export interface LessonCommand {
  label: string
  /** the shelves whose lessons it is for */
  on: readonly Shelf[]
  /** how many lessons it takes, if not any number */
  takes?: 'none' | 'one'
  /** the lessons that it can be done with, if not all */
  suits?(lesson: CatalogueLesson): unknown
  type?: 'primary' | 'danger'
  /** Answers whether the list has changed. */
  run(chosen: readonly CatalogueLesson[]): unknown
}

/** Lets the user choose a folder; with an act he confirms that the lessons go there. */
type ChooseFolder = (tree: readonly Sys[], act?: string, unfiled?: boolean) => Promise<Sys | undefined>

const idsOf = (lessons: readonly { ID: number }[]) => lessons.map(({ ID }) => ID)

/** Tells how it went, with what the server has to say about it. */
function told(reply: ServerReply, act: string) {
  const done = isDone(reply)
  if (done) notifySuccess(reply.msg || `${act}成功！`)
  else notifyError(`${act}失败！${reply.msg ?? ''}`)
  return done
}

/** Deletes lessons, once the author has confirmed it. */
export async function handleMulDeletes(chosen: readonly { ID: number }[]) {
  const ids = idsOf(chosen)
  return (await askAbout('删除', ids)) === 'yes' && told(await deleteLessons(ids), '删除')
}

const doUnselect = async (chosen: readonly CatalogueLesson[]) =>
  told(await deleteSelectlessons(chosen.map(({ rowID }) => rowID)), '删除')

export function userCommands(
  [own, favourites, platform]: readonly [Shelf, Shelf, Shelf],
  chooseFolder: ChooseFolder,
): LessonCommand[] {
  const ownFolder = async (act: string) => chooseFolder(await own.loadFolders(), act)
  const favouriteFolder = async (act = '') => chooseFolder(await favourites.loadFolders(), act, true)

  async function doSelect(chosen: readonly CatalogueLesson[]) {
    const folder = await favouriteFolder()
    if (!folder) return false
    const placing = { ids: idsOf(chosen).join(), userid: common.userID, treeid: folder.ID }
    return told(await insertSelectlesson(placing), '选择')
  }

  async function movelesson2(chosen: readonly CatalogueLesson[]) {
    const folder = await favouriteFolder('移动')
    if (!folder) return false
    const placing = { ids: idsOf(chosen).join(), userid: common.userID, treeid: folder.ID }
    return told(await moveSelectlesson(placing), '移动')
  }

  async function movelesson(chosen: readonly CatalogueLesson[]) {
    const folder = await ownFolder('移动')
    return folder && told(await moveLesson(idsOf(chosen), folder.ID), '移动')
  }

  async function handleCopy(chosen: readonly CatalogueLesson[]) {
    if (!mayTake(chosen, '拷贝')) return false
    const folder = await ownFolder('复制')
    return folder && told(await copyLesson(idsOf(chosen), folder.ID), '拷贝')
  }

  return [
    { label: '收藏', on: [own, platform], run: doSelect },
    { label: '复制', on: [own, favourites, platform], run: handleCopy },
    ...(exportLabel ? [{ label: exportLabel, on: [own, favourites, platform], run: downloadLessons }] : []),
    { label: '移动', on: [own], run: movelesson },
    { label: '移动', on: [favourites], run: movelesson2 },
    { label: '不再收藏', on: [favourites], run: doUnselect },
    { label: '批量删除', on: [own], type: 'danger', run: handleMulDeletes },
  ]
}
