import { favouriteRoot, lessonRoot } from '../../records/folders'
import type { ListPage, PageQuery } from '../../records/record'
import type { Sys } from '../../records/sys'
import { roles } from '../../records/user'
import { getOwnFolders } from '../core/api/folders'
import { getSharetrees } from '../core/api/share'
import { getSysList } from '../core/api/sys'
import { getUsertree, getUsertree2 } from '../core/api/user'
import { common } from '../core/common'
import { boughtLessons, type CatalogueLesson, ownLessons, platformLessons, selectedLessons } from './catalogueLessons'
import type { TreeKey } from './useCatalogueQuery'

export interface CatalogueFolders {
  /** shown where the platform's folders stand beside them */
  title?: string
  treeKey: TreeKey
  /** The parent of new top-level folders. Without it the user can't change the tree. */
  root?: number
  load(): Promise<Sys[]>
}

/** One tab of a `Catalogue`: its folders, its lessons, and the buttons below them. */
export interface CatalogueTab {
  /** The value of the query key `activename` that opens the tab. */
  name: string
  title: string
  /** A tab without folders shows the catalogue's slot of its name in their place. */
  folders?: CatalogueFolders
  /** Returns the title above the lessons. By default it is that of the chosen folder. */
  heading?(): string | undefined
  /** Returns all its lessons, or where an author may have thousands only those of a page. */
  loadLessons(searchText: string, folder: number, page: PageQuery): Promise<CatalogueLesson[] | ListPage<CatalogueLesson>>
  /** Returns the note for a folder without lessons. */
  emptyText(): string
  /** While the tab is open, each fee kind among its lessons gets a tab that shows only those. */
  hasFeeTabs?: boolean
  /** Returns the words in the corner of a lesson's tile, such as 已选. */
  mark?(lesson: CatalogueLesson): string | undefined
  /** The tiles show their order numbers: 10, 20, 30. */
  numbered?: boolean
  /** The buttons stay even while the tab lists no lesson that they work on. */
  keepsCommands?: boolean
  commands: readonly CatalogueCommand[]
}

/** A button of a tab. It acts on the ticked lessons, in the order of ticking. */
export interface CatalogueCommand {
  label: string
  type?: 'primary' | 'danger'
  /** How many lessons must be ticked. By default it is one or more. */
  needs?: 'none' | 'one'
  /** The command ignores the ticks that the box for the whole page has set. */
  clickedOnly?: boolean
  /** Replaces the usual error for a command without a ticked lesson. */
  onNoneTicked?(): void
  /** Returns the reason why the command can't run, if there is one. It is checked before anything else. */
  validate?(ticked: readonly CatalogueLesson[]): string | undefined
  /** Returns whether the command works on a lesson. By default it works on all. */
  accepts?(lesson: CatalogueLesson): boolean
  /** Returns, or resolves to, a truthy value if the lessons must be loaded again. */
  run(ticked: readonly CatalogueLesson[], catalogue: CatalogueContext): unknown
}

/** What a command may know of the catalogue that runs it. */
export interface CatalogueContext {
  /** The folder chosen in the open tab. */
  readonly folder: number
  /** The lessons that the open tab has loaded. */
  readonly lessons: readonly CatalogueLesson[] | undefined
  reload(): Promise<void>
  untickAll(): void
  /** Returns the query that another screen needs to lead back to the catalogue. */
  returnQuery(): Record<string, string>
}

/** A tab without commands, which differ from screen to screen. */
type TabContent = Omit<CatalogueTab, 'commands'>
export type AuthorTabs = Record<'own' | 'favourites' | 'platform', TabContent & { folders: CatalogueFolders }> & {
  bought: TabContent
}

/**
 * Returns the tabs that the catalogues of the signed-in author share: his own lessons, his favourites, his purchases, the
 * platform's. With a lesson `type` all but the purchases list only lessons of that type.
 */
export async function loadAuthorTabs(type?: number): Promise<AuthorTabs> {
  const { userID, role } = common
  const [ownRoot, favouritesRoot] =
    role === roles.administrator ? [lessonRoot, favouriteRoot] : await Promise.all([getUsertree(userID), getUsertree2(userID)])
  return {
    own: {
      name: 'forth',
      title: '制作课件',
      folders: { title: '我的目录', treeKey: 'treeid0', root: ownRoot, load: () => getOwnFolders(ownRoot, 1) },
      loadLessons: (title, classify, page) => ownLessons({ usertree: ownRoot, cid: userID, title, classify, type }, page),
      emptyText: () => '选中一个目录（没有就先新建目录），再点“新建”，做第一课吧！也可以先到“平台课程”里挑一课。',
    },
    favourites: {
      name: 'second',
      title: '收藏课程',
      folders: { title: '收藏目录', treeKey: 'treeid2', root: favouritesRoot, load: () => getSharetrees(userID) },
      loadLessons: (searchText, folder) => selectedLessons(userID, searchText, folder, type),
      emptyText: () => '在别的课程里选中喜欢的，再点“收藏”，它们就会来到这里。',
    },
    bought: {
      name: 'third',
      title: '已购课程',
      loadLessons: (searchText) => boughtLessons(userID, searchText),
      emptyText: () => '还没有购买过课程。',
    },
    platform: {
      name: 'fifth',
      title: '平台课程',
      folders: { treeKey: 'treeid', load: () => getSysList(lessonRoot, 0, 1) },
      loadLessons: (searchText, folder) => platformLessons(searchText, folder, { type }),
      emptyText: () => '这里还没有课程。',
      hasFeeTabs: true,
    },
  }
}
