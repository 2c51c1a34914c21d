import IconImport from '~icons/ph/download-simple-duotone'
import IconPdf from '~icons/ph/file-pdf-duotone'
import IconPicture from '~icons/ph/image-duotone'
import IconNewPage from '~icons/ph/file-plus-duotone'
import IconPpt from '~icons/ph/file-ppt-duotone'
import IconEditPage from '~icons/ph/file-text-duotone'
import IconSave from '~icons/ph/floppy-disk-duotone'
import IconEditElement from '~icons/ph/pencil-simple-duotone'
import IconNewElement from '~icons/ph/plus-square-duotone'
import IconText from '~icons/ph/text-t-duotone'
import { isPageLesson, lessonTypes } from '../../records/lesson'
import type { PaneCommand } from '../core/rootWindow'
import { elementContext } from '../elements/context'
import type { LessonCommand } from '../lessons/ChooseCommand.vue'
import type { Import } from '../lessons/imports'
import type { Design } from './design'

/** What the designer does when it is asked to. */
interface Deeds {
  newItem(): unknown
  editItem(): unknown
  chooseImport(): unknown
  newItem0(): unknown
  editItem00(): unknown
  update(): unknown
}

const onPages = ({ pvData }: Design) => !!pvData && isPageLesson(pvData.Type)
export const pageWord = (design: Design) => (onPages(design) ? '页面' : '题目')

/** The designer's own tools, left to right. */
export function designCommands(design: Design, deeds: Deeds): PaneCommand[] {
  const hasElements = () => !!design.Item && design.pvData!.Type !== lessonTypes.fillIn
  const elementWord = () => (design.Item ? elementContext(design.pvData!, design.Item).word : '')
  return [
    {
      get label() {
        return `新建${pageWord(design)}`
      },
      icon: IconNewPage,
      when: () => !!design.pvData,
      run: deeds.newItem,
    },
    {
      get label() {
        return `编辑${pageWord(design)}`
      },
      icon: IconEditPage,
      when: () => !!design.Item,
      run: deeds.editItem,
    },
    {
      get label() {
        return `新建${elementWord()}`
      },
      icon: IconNewElement,
      when: hasElements,
      run: deeds.newItem0,
    },
    {
      get label() {
        return `编辑${elementWord()}`
      },
      icon: IconEditElement,
      when: () => hasElements() && design.elements.length > 0,
      run: deeds.editItem00,
    },
    { label: '导入', icon: IconImport, when: () => onPages(design) || hasElements(), run: deeds.chooseImport },
    { label: '保存位置', icon: IconSave, when: () => onPages(design) && !!design.Item, run: deeds.update },
  ]
}

interface Imports {
  importPages(kind: Import['kind']): unknown
  importPictures(): unknown
  importText(): unknown
}

/** What can be taken in: files become pages, a text becomes elements of the page on screen. */
export const importChoices = (design: Design, { importPages, importPictures, importText }: Imports): LessonCommand[] => [
  ...(onPages(design)
    ? [
        { label: 'PDF文件', icon: IconPdf, run: () => importPages('pdf') },
        { label: 'PPTX文件', icon: IconPpt, run: () => importPages('pptx') },
        { label: '图片', icon: IconPicture, run: importPictures },
      ]
    : []),
  ...(design.Item ? [{ label: '文字', icon: IconText, run: importText }] : []),
]
