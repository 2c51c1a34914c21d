import { shallowRef } from 'vue'
import type { LocationQueryRaw, Router } from 'vue-router'
import { lessonTypes } from '../../records/lesson'
import { type CatalogueLesson, selectedLessons } from '../catalogue/catalogueLessons'
import type { CatalogueCommand, CatalogueFolders } from '../catalogue/catalogueTabs'
import { chooseIfAny, doUnselect, idsOf, notifyReply } from '../catalogue/lessonCommands'
import type { Target } from '../catalogue/targetTabs'
import type TreeSelect from '../catalogue/TreeSelect.vue'
import { insertSelectlesson, moveSelectlesson } from '../core/api/selectlesson'
import { getSysList } from '../core/api/sys'
import { getUsertree } from '../core/api/user'
import { notifyError } from '../kit/messages'
import type { MenuRules } from '../lessons/lessonMenu'

type Lessons = readonly CatalogueLesson[]

/** The screens that set something for one assignment, and the keys that each needs besides the student and the assignment. */
const assignmentScreens: { label: string; path: string; query(lesson: CatalogueLesson): LocationQueryRaw }[] = [
  { label: '环节', path: '/lessonstepmgmt', query: ({ ID, Type }) => ({ lessonid: ID, ltype: Type }) },
  { label: '题目', path: '/lessonitemmgmt', query: ({ ID }) => ({ lessonid: ID }) },
  { label: '场景', path: '/kidcartoon', query: ({ ID }) => ({ lid: ID }) },
]

const screenCommands = (router: Router) =>
  assignmentScreens.map(({ label, path, query }): CatalogueCommand => ({
    label,
    needs: 'one',
    run([ticked], catalogue) {
      const lesson = ticked!
      if (lesson.Type === lessonTypes.combined) return notifyError('您选的是综合课，综合课不支持这种操作！')
      const assignment = { selectlessonid: lesson.rowID, ltitle: lesson.Title }
      return router.push({ path, query: { ...catalogue.returnQuery(), ...assignment, ...query(lesson) } })
    },
  }))

const menuRules: MenuRules = {
  场景: (type) => type === lessonTypes.steps,
  内容: () => true,
  编辑: (type) => type !== lessonTypes.writing,
}

/** Returns the lessons assigned to a student, as the target of a catalogue. `showAllFolders` clears his tree's choice. */
export async function loadAssignments(
  student: { ID: number; Realname: string },
  router: Router,
  treeSelect: InstanceType<typeof TreeSelect>,
  showAllFolders: () => void,
): Promise<Target> {
  const userid = student.ID
  const root = await getUsertree(userid)
  const folders: CatalogueFolders = { title: '学生目录', treeKey: 'treeid1', root, load: () => getSysList(root, 0, 1) }

  const assignedIDs = shallowRef<ReadonlySet<number>>(new Set())
  const loadMarks = async () => (assignedIDs.value = new Set(idsOf(await selectedLessons(userid, ''))))
  void loadMarks()

  /** Asks for one of the student's folders and puts the lessons there. Returns whether it did, or undefined if none was chosen. */
  async function putInFolder(lessons: Lessons, write: typeof insertSelectlesson, action: string) {
    const folder = await chooseIfAny(treeSelect, await folders.load(), '', true)
    return folder && notifyReply(await write({ ids: idsOf(lessons).join(), userid, treeid: folder.ID }), action)
  }

  async function withNewMarks(change: Promise<boolean | undefined>) {
    const changed = await change
    if (changed) await loadMarks()
    return !!changed
  }

  return {
    student,
    menuRules,
    mark: ({ ID }) => (assignedIDs.value.has(ID) ? '已选' : undefined),
    async add(lessons) {
      const added = await withNewMarks(putInFolder(lessons, insertSelectlesson, '选择'))
      // The first tab then lists the new lessons, whichever folder they went to.
      if (added) showAllFolders()
      return added
    },
    tab: ({ play, copy, download }) => ({
      name: 'first',
      title: '已选课程',
      folders,
      loadLessons: (searchText, folder) => selectedLessons(userid, searchText, folder),
      emptyText: () => '这里还没有课程。到“平台课程”或“制作课件”里选中几课，再点“选择”吧！',
      commands: [
        play,
        copy,
        download,
        { label: '不选', run: (lessons) => withNewMarks(doUnselect(lessons)) },
        ...screenCommands(router),
        {
          label: '移动',
          // A lesson that another window took back leaves the list after a refusal too.
          run: async (lessons) => (await putInFolder(lessons, moveSelectlesson, '移动')) !== undefined,
        },
      ],
    }),
  }
}
