import IconCopy from '~icons/ph/copy-duotone'
import IconInsert from '~icons/ph/stack-plus-duotone'
import IconPdf from '~icons/ph/file-pdf-duotone'
import IconPicture from '~icons/ph/image-duotone'
import IconPicturePages from '~icons/ph/images-square-duotone'
import IconNewPage from '~icons/ph/file-plus-duotone'
import IconPpt from '~icons/ph/file-ppt-duotone'
import IconEditPage from '~icons/ph/file-text-duotone'
import IconSave from '~icons/ph/floppy-disk-duotone'
import IconPlay from '~icons/ph/play-duotone'
import IconEditElement from '~icons/ph/pencil-simple-duotone'
import IconHand from '~icons/ph/pencil-simple-line-duotone'
import IconNewElement from '~icons/ph/plus-square-duotone'
import IconRecognise from '~icons/ph/scan-duotone'
import IconRead from '~icons/ph/speaker-high-duotone'
import IconText from '~icons/ph/text-t-duotone'
import { isPlacedPage } from '../../records/item'
import { isPageLesson } from '../../records/lesson'
import { sourceOnScreen } from '../core/lessonSource'
import type { PaneCommand } from '../core/rootWindow'
import { elementContext } from '../elements/context'
import type { LessonCommand } from '../lessons/ChooseCommand.vue'
import type { Import } from '../lessons/imports'
import type { Design } from './design'
import { showsAnswers } from './designSteps'

/** The functions behind the toolbar's commands. */
interface Actions {
  newItem(): unknown
  editItem(): unknown
  chooseImport(): unknown
  newItem0(): unknown
  editItem00(): unknown
  ocrItem0(): unknown
  update(): unknown
  play(): unknown
}

const hasPages = ({ pvData }: Design) => !!pvData && isPageLesson(pvData.Type)
const showsElements = (design: Design) => !!design.Item && (hasPages(design) || showsAnswers())
export const pageWord = (design: Design) => (hasPages(design) ? '页面' : '题目')

/** Returns the designer's toolbar commands, from left to right. */
export function designCommands(design: Design, actions: Actions): PaneCommand[] {
  const hasElements = () => showsElements(design)
  const elementWord = () => (design.Item ? elementContext(design.pvData!, design.Item).word : '')
  return [
    {
      get label() {
        return `新建${pageWord(design)}`
      },
      icon: IconNewPage,
      when: () => !!design.pvData,
      run: actions.newItem,
    },
    {
      get label() {
        return `编辑${pageWord(design)}`
      },
      icon: IconEditPage,
      when: () => !!design.Item,
      run: actions.editItem,
    },
    {
      get label() {
        return `新建${elementWord()}`
      },
      icon: IconNewElement,
      when: hasElements,
      run: actions.newItem0,
    },
    {
      get label() {
        return `编辑${elementWord()}`
      },
      icon: IconEditElement,
      when: () => hasPages(design) && !!design.Item,
      run: actions.editItem00,
    },
    { label: '插入', icon: IconInsert, when: () => hasPages(design) || hasElements(), run: actions.chooseImport },
    {
      label: '文字识别',
      icon: IconRecognise,
      when: () => hasPages(design) && !!design.Item,
      hidden: () => !isPlacedPage(design.Item!.Type),
      run: actions.ocrItem0,
    },
    { label: '保存位置', icon: IconSave, when: () => hasPages(design) && !!design.Item, run: actions.update },
    { label: '播放', icon: IconPlay, when: () => !!design.Item, run: actions.play },
  ]
}

interface Imports {
  importPages(kind: Import['kind']): unknown
  importPictures(): unknown
  newPicture(): unknown
  importText(isRead?: boolean): unknown
  newHand(): unknown
  copyItem(): unknown
}

/** Returns what can be put on the page on screen, as an empty page offers it, and what becomes new pages. */
export function importChoices(
  design: Design,
  { importPages, importPictures, newPicture, importText, newHand, copyItem }: Imports,
): LessonCommand[] {
  const isPlaced = hasPages(design) && !!design.Item && isPlacedPage(design.Item.Type)
  const onPage = [
    ...(isPlaced ? [{ label: '朗读文字', icon: IconRead, run: () => importText(true) }] : []),
    ...(showsElements(design) ? [{ label: '文字', icon: IconText, run: () => importText(isPlaced ? false : undefined) }] : []),
    ...(hasPages(design) && design.Item ? [{ label: '图片', icon: IconPicture, run: newPicture }] : []),
    ...(isPlaced ? [{ label: '手写', icon: IconHand, run: newHand }] : []),
  ]
  if (!hasPages(design)) return onPage
  const newPages = [
    { label: '每张图一页', icon: IconPicturePages, run: importPictures },
    { label: 'PDF文件', icon: IconPdf, run: () => importPages('pdf') },
    // Only the server can convert slides.
    ...(sourceOnScreen().isFile ? [] : [{ label: 'PPTX文件', icon: IconPpt, run: () => importPages('pptx') }]),
  ]
  return [
    ...onPage.map((command) => ({ ...command, group: '放到这一页' })),
    ...newPages.map((command) => ({ ...command, group: '变成新的页面' })),
    { label: '复制页面或题目', icon: IconCopy, run: copyItem, group: '从已有的课程' },
  ]
}
