import type { Router } from 'vue-router'
import { displays } from '../../records/item0'
import type { Lesson } from '../../records/lesson'
import { seqAfter } from '../../records/order'
import { isDone, type ServerReply } from '../../records/record'
import { copyLesson, deleteLessons, getLessonList, getLessonTiles, moveLesson } from '../core/api/lesson'
import { deleteSelectlessons, insertSelectlesson, moveSelectlesson } from '../core/api/selectlesson'
import { common } from '../core/common'
import { notifyError, notifyResult, notifySuccess } from '../kit/messages'
import { askToDelete } from '../lessons/askToDelete'
import type ChooseCommand from '../lessons/ChooseCommand.vue'
import { checkCopyProtection } from '../lessons/copyProtection'
import { exportLabel } from '../lessons/exportFile'
import type LessonEdit from '../lessons/LessonEdit.vue'
import { downloadLessons } from '../lessons/lessonFile'
import { lessonMenu, type MenuRules } from '../lessons/lessonMenu'
import { playRoute } from '../play/playRoute'
import { type CatalogueLesson, fromLesson } from './catalogueLessons'
import type { AuthorTabs, CatalogueCommand, CatalogueContext } from './catalogueTabs'
import type TreeSelect from './TreeSelect.vue'

/** The dialogs that the commands open. The screen mounts them. */
interface Dialogs {
  treeSelect: InstanceType<typeof TreeSelect>
  lessonEdit: InstanceType<typeof LessonEdit>
  chooseCommand: InstanceType<typeof ChooseCommand>
}
interface CommandOptions {
  menuRules?: MenuRules
  /** The values with which the dialog of a new lesson starts. */
  newLesson?: Pick<Lesson, 'Type'>
}
type Lessons = readonly CatalogueLesson[]

export const idsOf = (lessons: readonly { ID: number }[]) => lessons.map(({ ID }) => ID)

/** Asks for a folder. Where there is none to choose from, lessons stay unfiled. */
export const chooseIfAny = async (treeSelect: Dialogs['treeSelect'], ...question: Parameters<Dialogs['treeSelect']['open']>) =>
  question[0].some(({ ID }) => ID > 0) ? treeSelect.open(...question) : { ID: 0 }

/** Shows the outcome of a write with the server's own message. Returns whether it succeeded. */
export function notifyReply(reply: ServerReply, action: string) {
  const done = isDone(reply)
  if (done) notifySuccess(reply.msg || `${action}成功！`)
  else notifyError(`${action}失败！${reply.msg ?? ''}`)
  return done
}

/** Deletes lessons once the author has confirmed it. */
async function handleMulDeletes(lessons: Lessons) {
  const ids = idsOf(lessons)
  return (await askToDelete([...lessons])) === 'yes' && notifyReply(await deleteLessons(ids), '删除')
}

export const doUnselect = async (lessons: Lessons) =>
  notifyReply(await deleteSelectlessons(lessons.map(({ rowID }) => rowID)), '删除')

const favouritesBody = (lessons: Lessons, treeid: number) => ({ ids: idsOf(lessons).join(), userid: common.userID, treeid })

/** Returns the commands that need no rights of an author. */
export function playCommands(router: Router) {
  const play = ([lesson]: Lessons, catalogue: CatalogueContext) => router.push(playRoute(lesson!, catalogue.returnQuery())!)

  return {
    play: { label: '播放', needs: 'one', accepts: (lesson) => !!playRoute(lesson, {}), run: play },
    // A device that can't export files has no label for it, and never offers the command.
    download: { label: exportLabel ?? '', run: (lessons) => downloadLessons(lessons) },
  } satisfies Record<string, CatalogueCommand>
}

/** Returns what an author can do with ticked lessons. Each catalogue picks the commands for its tabs from these. */
export function lessonCommands({ own, favourites }: AuthorTabs, router: Router, dialogs: Dialogs, options: CommandOptions = {}) {
  const { treeSelect, lessonEdit, chooseCommand } = dialogs

  async function handleCreateLesson([first]: Lessons, catalogue: CatalogueContext) {
    if (catalogue.folder <= 0) return notifyError('请选择一个目录！')
    const Seq = seqAfter(first?.lesson)
    if ((await lessonEdit.create({ Classify: catalogue.folder, Seq, Txtpic: displays.text, ...options.newLesson })) !== 'yes')
      return
    await catalogue.reload()
    // The new lesson is empty, so its menu opens next.
    const [created] = await getLessonTiles({ id: lessonEdit.createdID })
    return created && handleMenu([fromLesson(created)], catalogue, '设计')
  }

  async function handleMenu([ticked]: Lessons, catalogue: CatalogueContext, main?: string): Promise<unknown> {
    const lesson = ticked!.lesson!
    const menu = lessonMenu(router, lesson, {
      returnQuery: catalogue.returnQuery(),
      rules: options.menuRules,
      async edit() {
        const [latest] = await getLessonList({ id: lesson.ID })
        if (latest) return (await lessonEdit.edit(latest)) === 'yes'
        notifyError('这门课程已经被删除了！')
        return true
      },
      async remove() {
        catalogue.untickAll()
        if ((await askToDelete(lesson)) !== 'yes') return handleMenu([ticked!], catalogue)
        return notifyResult(await deleteLessons([lesson.ID]), '删除')
      },
    })
    return (await chooseCommand.open(lesson.Title, menu, main))?.run()
  }

  async function doSelect(lessons: Lessons) {
    const folder = await chooseIfAny(treeSelect, await favourites.folders.load(), '', true)
    return folder && notifyReply(await insertSelectlesson(favouritesBody(lessons, folder.ID)), '选择')
  }

  /** Moves favourites into another folder. */
  async function movelesson2(lessons: Lessons) {
    const folder = await treeSelect.open(await favourites.folders.load(), '移动', true, lessons)
    return folder && notifyReply(await moveSelectlesson(favouritesBody(lessons, folder.ID)), '移动')
  }

  async function movelesson(lessons: Lessons) {
    const folder = await treeSelect.open(await own.folders.load(), '移动', false, lessons)
    return folder && notifyReply(await moveLesson(idsOf(lessons), folder.ID), '移动')
  }

  async function handleCopy(lessons: Lessons) {
    if (!checkCopyProtection(lessons, '拷贝')) return false
    const folder = await chooseIfAny(treeSelect, await own.folders.load(), '复制', false, lessons)
    return folder && notifyReply(await copyLesson(idsOf(lessons), folder.ID), '拷贝')
  }

  return {
    create: { label: '新建', type: 'primary', needs: 'none', run: handleCreateLesson },
    edit: { label: '编辑', needs: 'one', run: handleMenu },
    ...playCommands(router),
    copy: { label: '复制', run: handleCopy },
    move: { label: '移动', run: movelesson },
    remove: { label: '批量删除', type: 'danger', run: (lessons) => handleMulDeletes(lessons) },
    addFavourite: { label: '收藏', run: doSelect },
    moveFavourite: { label: '移动', run: movelesson2 },
    removeFavourite: { label: '不再收藏', run: doUnselect },
  } satisfies Record<string, CatalogueCommand>
}
