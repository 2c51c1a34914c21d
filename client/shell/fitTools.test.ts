/*
 * Checks which labels remain, and in what order, as the width shrinks to nothing.
 */
import { expect, test } from 'vitest'
import { fitTools } from './fitTools'

const tools = [{ label: '设置' }, { label: '保存成绩' }, { label: '播放', pinned: true }, { label: '全屏' }]

// The tools measure 44, 60, 44 and 44, together 192.
test.each([
  [192, '设置 保存成绩 播放 全屏'],
  [191, '设置 保存成绩 播放'],
  [140, '设置 播放'],
  [0, '播放'],
])('%i pixels hold %s', (width, labels) => {
  expect(fitTools(tools, width).map(({ label }) => label)).toEqual(labels.split(' '))
})
