/*
 * Runs each line through all three functions: annotations vanish when shown and practised, stay
 * when listed, and a line without Chinese lists `noCharacter`.
 */
import { expect, test } from 'vitest'
import { getChinese, getChinese0, withoutAnnotations } from './text'

test.each([
  ['1、天地', '1、天地', '天地', '天地'],
  ['天【tiān 空】地！', '天地！', '天地', '天【tiān 空】地'],
  ['【注】', '', '', '【注】\u3000'],
  ['abc 𠮷', 'abc 𠮷', '', '\u3000'],
  ['】天【地', '】天【地', '天地', '天地'],
])('the line %s is shown, practised and listed', (line, shown, practised, listed) => {
  expect([withoutAnnotations(line), getChinese0(line), getChinese(line)]).toEqual([shown, practised, listed])
})
