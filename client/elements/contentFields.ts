/*
 * Builds the rows of the form in which an element's content is edited, as data: a row names a
 * field, its control and a `when` condition. The context settles options, hints and labels while
 * the list is built, whereas the conditions look at the element's own values, so changing its use
 * or reward can swap rows. `basicFields` takes in the title and reward rows, and `detailFields`
 * returns the folded rest. One field may stand in several rows under different labels, as
 * `Correct` and `Effect` do.
 */
import { answerKinds, hasPicture, hasText, maxZindex, uses } from '../../records/item0'
import { lessonTypes } from '../../records/lesson'
import { sysNodes } from '../../records/sys'
import type { Fields } from '../kit/fields'
import type { ElementForm } from './form'
import { type ElementContext, isPositioned } from './context'
import { displayOptions } from '../lessons/styleRows'
import { both, choice, hasUse, type Row, slider, useTitles, type When } from './rows'

/** Only a page with freely placed elements has areas to write on. */
const usesOn = ({ placed }: ElementContext) => Object.values(uses).filter((use) => placed || use !== uses.hand)
const { dynamic, star, medal, hand } = uses
const isStatic = hasUse(uses.static)

/** Seconds and stars are counted in whole numbers. */
const wholeNumber = (label: string, field: Row['field'], when: When): Row => ({ label, field, as: 'digits', when })
/**
 * `Effect` has two rows, and at most one of them shows. For a star `Star0` decides, for a medal
 * `Medal0`: at 1 the number is how long the reward lasts, at 0 after how many seconds it hides.
 * Other uses fall through to false in the first condition and to 1 in the second, so they get
 * neither row.
 */
const rewardFields = ({ placed }: ElementContext): Row[] => [
  {
    ...choice('答对以后', 'Star0', { 答对显示: 1, 答对隐藏: 0 }, hasUse(star)),
    hint: placed ? '这一页的答案都找对了，就得到星星' : '一次也没选错，才得到星星',
  },
  wholeNumber(
    '延迟（秒）',
    'delayStar',
    both(hasUse(star), ({ Star0 }) => Star0 === 1),
  ),
  wholeNumber('获得星数', 'Medal', hasUse(medal)),
  choice('获奖以后', 'Medal0', { 获奖显示: 1, 获奖隐藏: 0 }, hasUse(medal)),
  wholeNumber(
    '持续（秒）',
    'Effect',
    ({ Static, Star0, Medal0 }) => (Static === star ? Star0 : Static === medal && Medal0) === 1,
  ),
  wholeNumber(
    '几秒后隐藏',
    'Effect',
    ({ Static, Star0, Medal0 }) => (Static === star ? Star0 : Static === medal ? Medal0 : 1) === 0,
  ),
]

export const titleField = ({ word }: ElementContext): Row => ({ label: word, field: 'Title', as: 'long', max: 500 })

/** Returns the fields of the first tab that are always on screen. */
export function basicFields(context: ElementContext): Fields<ElementForm> {
  const { onPage, placed, judged } = context
  // This changes only the hint under `Content`, which then tells the author to write the expected
  // answer there.
  const asksForFilling = context.relation || context.lessonType === lessonTypes.relations
  return [
    {
      label: '用途',
      field: 'Static',
      as: 'radio',
      options: usesOn(context).map((value) => ({ Title: useTitles[value], value })),
      // Outside a page no use can be chosen here, which is why the row for right and wrong below
      // checks `Static` only when `onPage` is set.
      when: () => onPage,
      hint: '动态的会朗读、能作答，静态的只是看的，星和章是奖励',
    },
    titleField(context),
    {
      ...choice(
        '对错',
        'Correct',
        { 正确: answerKinds.right, 错误: answerKinds.wrong },
        ({ Static }) => judged && (!onPage || Static === dynamic),
      ),
      hint: '不该选的答案，请改成“错误”',
    },
    { label: '说明', field: 'Content', as: 'long', max: 500, hint: asksForFilling ? '学生要填的答案写在这里' : undefined },
    choice('题目内容', 'Txtpic', displayOptions, ({ Static }) => onPage && Static !== hand),
    choice(
      '类型',
      'Correct',
      {
        题目: answerKinds.readAloud,
        正确答案: answerKinds.right,
        错误答案: answerKinds.wrong,
        '朗读暂停（启用）': answerKinds.pauseOn,
        '朗读暂停（禁用）': answerKinds.pauseOff,
      },
      both(placed, hasUse(dynamic), ({ Content }) => !Content),
    ),
    ...rewardFields(context),
    {
      label: '链接/页码',
      field: 'Link',
      hint: '页码或网址',
      when: both(onPage, hasUse(uses.static, star, medal)),
    },
    { label: '主题目', field: 'Mid', when: both(onPage, isStatic) },
    { label: '从题目', field: 'Did', when: both(onPage, hasUse(dynamic), ({ ID0 }) => ID0 > 0) },
  ]
}

/**
 * `Piclink` and `Txtlink` store these numbers. 1 to 4 act on a click and 5 to 8 on a choice;
 * within each group the first two copy the response to the trigger and the last two the other way.
 * An even number above 0 also deletes what was copied from, so 6 is 5 plus that deletion.
 */
const copyModes = {
  不复制: 0,
  '点击：响应复制到触发': 1,
  '点击：响应复制到触发（删除响应）': 2,
  '点击：触发复制到响应': 3,
  '点击：触发复制到响应（删除触发）': 4,
  '选择：响应复制到触发': 5,
  '选择：响应复制到触发（删除响应）': 6,
  '选择：触发复制到响应': 7,
  '选择：触发复制到响应（删除触发）': 8,
}

/** Returns the folded fields, whose defaults seldom need changing. Only administrators can edit IDs. */
export function detailFields(context: ElementContext, isAdministrator: boolean): Fields<ElementForm> {
  const { onPage, reading, free } = context
  const hasTextBox: When = (element) => isPositioned(context, element) && element.Static !== hand
  // The copy modes need an answer to fill in, so they stay hidden while `Content` is empty.
  // `Txtpic` then decides separately whether the picture row and the text row apply.
  const hasFilling = both(free, hasUse(dynamic), ({ Content }) => !!Content)
  return [
    '文字',
    { label: '字体', field: 'Ffamily', as: 'select', sys: sysNodes.fonts, placeholder: '选择字体', when: hasTextBox },
    choice('文字对齐', 'Textalign', { 左: 'left', 中: 'center', 右: 'right' }, ({ Static }) => onPage && Static !== hand),
    choice('文字', 'Whitespace', { 换行: 1, 不换行: 0 }, hasTextBox),
    '播放',
    slider('题目间隔时间', 'Staytime', 0, 300, 1, both(onPage, hasUse(dynamic))),
    choice(
      '音效',
      'Audiocf',
      { 播放音效: 1, 不播放音效: 0 },
      both(onPage, hasUse(dynamic), ({ Correct, Content }) => Correct < answerKinds.readAloud || !!Content),
    ),
    choice('效果隐藏原图文', 'Hideorig', { 隐藏: 1, 不隐藏: 0 }, both(reading, hasUse(dynamic))),
    '学生答题时',
    choice(
      '题目图片处理',
      'Piclink',
      copyModes,
      both(hasFilling, ({ Txtpic }) => hasPicture(Txtpic)),
    ),
    choice(
      '题目文字处理',
      'Txtlink',
      copyModes,
      both(hasFilling, ({ Txtpic }) => hasText(Txtpic)),
    ),
    '管理',
    { label: '顺序', field: 'Seq', as: 'digits' },
    { label: '叠放顺序', field: 'Zindex', as: 'digits', max: maxZindex, when: () => onPage },
    {
      label: 'ID',
      field: 'ID',
      as: 'digits',
      fixed: () => !isAdministrator,
      // Administrators see the ID at all times. Others see it, locked, only while `ID0` is above
      // 0.
      when: ({ ID0 }) => isAdministrator || ID0 > 0,
    },
  ]
}
