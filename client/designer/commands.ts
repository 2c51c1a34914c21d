import IconImport from '~icons/ph/download-simple-duotone'
import IconPdf from '~icons/ph/file-pdf-duotone'
import IconNewPage from '~icons/ph/file-plus-duotone'
import IconPpt from '~icons/ph/file-ppt-duotone'
import IconEditPage from '~icons/ph/file-text-duotone'
import IconSave from '~icons/ph/floppy-disk-duotone'
import IconEditElement from '~icons/ph/pencil-simple-duotone'
import IconNewElement from '~icons/ph/plus-square-duotone'
import { isPageLesson, lessonTypes } from '../../records/lesson'
import type { PaneCommand } from '../core/rootWindow'
import { placeOf } from '../elements/place'
import type { Import } from '../lessons/imports'
import type { Design } from './design'

/** What the designer does when it is asked to. */
export interface Deeds {
  newItem(): unknown
  editItem(): unknown
  choosePages(): unknown
  newItem0(): unknown
  editItem00(): unknown
  update(): unknown
}

const onPages = ({ pvData }: Design) => !!pvData && isPageLesson(pvData.Type)
export const pageWord = (design: Design) => (onPages(design) ? '页面' : '题目')

/** The designer's own tools, left to right. */
export function designCommands(design: Design, deeds: Deeds): PaneCommand[] {
  const hasElements = () => !!design.Item && design.pvData!.Type !== lessonTypes.fillIn
  const elementWord = () => (design.Item ? placeOf(design.pvData!, design.Item).word : '')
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
    { label: '导入页面', icon: IconImport, when: () => onPages(design), run: deeds.choosePages },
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
    { label: '保存位置', icon: IconSave, when: () => onPages(design) && !!design.Item, run: deeds.update },
  ]
}

/** Documents whose pages can become pages of the lesson. */
export const documents: readonly { label: string; icon: PaneCommand['icon']; kind: Import['kind'] }[] = [
  { label: 'PDF文件', icon: IconPdf, kind: 'pdf' },
  { label: 'PPTX文件', icon: IconPpt, kind: 'pptx' },
]
