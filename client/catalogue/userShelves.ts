import { favouriteRoot, lessonRoot } from '../../records/folders'
import type { Sys } from '../../records/sys'
import { getSharetrees } from '../core/api/share'
import { getSysList } from '../core/api/sys'
import { getUsertree, getUsertree2 } from '../core/api/user'
import { common } from '../core/common'
import { selectedLessons, ownLessons, platformLessons, type CatalogueLesson } from './catalogueLessons'

/** A tab of the catalogue: lessons beside the folders that they stand in. */
export interface Shelf {
  Title: string
  /** how the address calls the tab, and the folder chosen in it */
  value: string
  treeKey: 'treeid' | 'treeid0' | 'treeid2'
  /** what to say where it, or a folder of it, is empty */
  nothing(folder: number): string
  /** the folder that takes new ones, 0 where they are not the user's to make */
  root: number
  loadFolders(): Promise<Sys[]>
  loadLessons(title: string, folder: number): Promise<CatalogueLesson[]>
}

/** An author's own lessons, his favourites, and the platform's. */
export async function userShelves(): Promise<[own: Shelf, favourites: Shelf, platform: Shelf]> {
  const id = common.userID
  const roots = common.role === 1 ? [lessonRoot, favouriteRoot] : await Promise.all([getUsertree(id), getUsertree2(id)])
  const [own, favourites] = roots as [number, number]
  return [
    {
      Title: '制作课件',
      value: 'forth',
      treeKey: 'treeid0',
      nothing: (folder) => (folder > 0 ? '点“新建”，做这里的第一课吧！' : '先新建或点开一个目录，再点“新建”做课程吧！'),
      root: own,
      loadFolders: () => getSysList(own, 0, 1),
      loadLessons: (title, folder) => ownLessons(id, own, title, folder),
    },
    {
      Title: '收藏课程',
      value: 'second',
      treeKey: 'treeid2',
      nothing: () => '在别的课程里选中喜欢的，再点“收藏”，它们就会来到这里。',
      root: favourites,
      loadFolders: () => getSharetrees(id),
      loadLessons: (title, folder) => selectedLessons(id, title, folder),
    },
    {
      Title: '平台课程',
      value: 'fifth',
      treeKey: 'treeid',
      nothing: () => '这里还没有课程。',
      root: 0,
      loadFolders: () => getSysList(lessonRoot, 0, 1),
      loadLessons: platformLessons,
    },
  ]
}
