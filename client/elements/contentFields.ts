import { uses } from '../../records/item0'
import { sysNodes } from '../../records/sys'
import type { Fields } from '../kit/fields'
import type { ElementForm } from './form'
import { type ElementContext, isPositioned } from './context'
import { both, choice, isUse, type Row, slider, type When } from './rows'

const kinds = { 动态: uses.dynamic, 静态: uses.static, 星: uses.star, 章: uses.medal }
const { dynamic, star, medal, hand } = uses
const isStatic = isUse(uses.static)

/** Seconds and stars are counted in whole numbers. */
const count = (label: string, field: Row['field'], when: When): Row => ({ label, field, as: 'digits', when })
const rewards: Row[] = [
  choice('答对以后', 'Star0', { 答对显示: 1, 答对隐藏: 0 }, isUse(star)),
  count(
    '延迟（秒）',
    'delayStar',
    both(isUse(star), ({ Star0 }) => Star0 === 1),
  ),
  count('获得星数', 'Medal', isUse(medal)),
  choice('获奖以后', 'Medal0', { 获奖显示: 1, 获奖隐藏: 0 }, isUse(medal)),
  count('持续（秒）', 'Effect', ({ Static, Star0, Medal0 }) => (Static === star ? Star0 : Static === medal && Medal0) === 1),
  count('几秒后隐藏', 'Effect', ({ Static, Star0, Medal0 }) => (Static === star ? Star0 : Static === medal ? Medal0 : 1) === 0),
]

/** What an element is, says and does. */
export function basics(place: ElementContext): Fields<ElementForm> {
  const { onPage, placed, judged, word } = place
  return [
    {
      ...choice('用途', 'Static', placed ? { ...kinds, 手写: hand } : kinds, () => onPage),
      hint: '动态的会朗读、能作答，静态的只是看的，星和章是奖励',
    },
    { label: word, field: 'Title', as: 'long', max: 500 },
    { label: '说明', field: 'Content', as: 'long', max: 500 },
    choice('题目内容', 'Txtpic', { 文字: 0, 图片: 1, 图文: 2 }, ({ Static }) => onPage && Static !== hand),
    choice('对错', 'Correct', { 正确: 1, 错误: 0 }, ({ Static }) => judged && (!onPage || Static === dynamic)),
    choice(
      '类型',
      'Correct',
      { 题目: 2, 正确答案: 1, 错误答案: 0, '朗读暂停（启用）': 4, '朗读暂停（禁用）': 5 },
      both(placed, isUse(dynamic), ({ Content }) => !Content),
    ),
    ...rewards,
    {
      label: '链接/页码',
      field: 'Link',
      hint: '页码，或以 http 开头的网址',
      when: both(onPage, isUse(uses.static, star, medal)),
    },
    { label: '主题目', field: 'Mid', when: both(onPage, isStatic) },
    { label: '从题目', field: 'Did', when: both(onPage, isUse(dynamic), ({ ID0 }) => ID0 > 0) },
  ]
}

const copying = {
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

/** What has a sound value until somebody wants another. Only administrators give IDs. */
export function details(place: ElementContext, isAdministrator: boolean): Fields<ElementForm> {
  const { onPage, reading, free } = place
  const placedHere: When = (element) => isPositioned(place, element) && element.Static !== hand
  const answered = both(free, isUse(dynamic), ({ Content }) => !!Content)
  return [
    '文字',
    { label: '字体', field: 'Ffamily', as: 'select', sys: sysNodes.fonts, placeholder: '选择字体', when: placedHere },
    choice('文字对齐', 'Textalign', { 左: 'left', 中: 'center', 右: 'right' }, ({ Static }) => onPage && Static !== hand),
    choice('文字', 'Whitespace', { 换行: 1, 不换行: 0 }, placedHere),
    '播放',
    slider('题目间隔时间', 'Staytime', 0, 300, 1, both(onPage, isUse(dynamic))),
    choice(
      '音效',
      'Audiocf',
      { 播放音效: 1, 不播放音效: 0 },
      both(onPage, isUse(dynamic), ({ Correct, Content }) => Correct < 2 || !!Content),
    ),
    choice('效果隐藏原图文', 'Hideorig', { 隐藏: 1, 不隐藏: 0 }, both(reading, isUse(dynamic))),
    '学生答题时',
    choice(
      '题目图片处理',
      'Piclink',
      copying,
      both(answered, ({ Txtpic }) => Txtpic > 0),
    ),
    choice(
      '题目文字处理',
      'Txtlink',
      copying,
      both(answered, ({ Txtpic }) => Txtpic !== 1),
    ),
    '管理',
    { label: '顺序', field: 'Seq', as: 'digits' },
    { label: '叠放顺序', field: 'Zindex', as: 'digits', max: 1000, when: () => onPage },
    {
      label: 'ID',
      field: 'ID',
      as: 'digits',
      fixed: () => !isAdministrator,
      when: ({ ID0 }) => isAdministrator || ID0 > 0,
    },
  ]
}
