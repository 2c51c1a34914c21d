import { expect, test } from 'vitest'
import { item, itemReplyFields, type Item, pageTypes } from '../../../records/item'
import { answerKinds, item0, type Item0, item0ReplyFields } from '../../../records/item0'
import { mediaKinds } from '../../../records/media'
import { getCorrectItem } from '../../play/pageKinds'
import { choicesFor, getCorrectAno } from './answers'
import { isMute, readable } from './autoplay'
import { cueAt, playedCues } from './cues'
import { linkOf } from './links'
import { linkedPages } from './paneLinks'
import { isMedalVisible, isStarVisible } from './rewardVisibility'

const element = (fields: Partial<Item0>): Item0 => ({ ...item0, ...item0ReplyFields, Static: 0, ...fields })
const page = (fields: Partial<Item>): Item => ({ ...item, ...itemReplyFields, ...fields })

test('answers of a page that asks for an order count one after another', () => {
  const b = element({ ID: 2, Seq: 20, Correct: answerKinds.right })
  const a = element({ ID: 1, Seq: 10, Correct: answerKinds.right })
  const reading = page({ Type: pageTypes.reading, Ano: 1, itemvs: [b, a, element({ ID: 3 })] })
  const left = getCorrectItem(reading)
  expect(left.map(({ ID }) => ID)).toEqual([1, 2])
  expect([getCorrectAno(left, reading, b), getCorrectAno(left, reading, a)]).toEqual([false, true])
  expect(getCorrectAno(left, { ...reading, Ano: 0 }, b)).toBe(true)
})

test('pause marks that are off or hidden are not read', () => {
  const items = [answerKinds.readAloud, answerKinds.pauseOn, answerKinds.pauseOff, answerKinds.right].map((Correct, ID) =>
    element({ ID, Correct }),
  )
  const ids = (shown: boolean) => readable(items, shown).map(({ ID }) => ID)
  expect([ids(true), ids(false)]).toEqual([
    [0, 1, 3],
    [0, 3],
  ])
})

test('choices are offered only where the answer is among them', () => {
  const at = page({ Content: ',7,12,15,' })
  expect(choicesFor(at, element({ Content: '12' }))).toEqual(['7', '12', '15'])
  expect(choicesFor(at, element({ Content: '13' }))).toEqual([])
})

const none = { earned: false, running: false, starEffect: 0, stars: 0, medalEffect: 0 }
test.each([
  [{ Star: 1, Effect: 0 }, { earned: true }, true],
  [{ Star: 3, Effect: 0 }, { earned: true }, false],
  [{ Star: 3, Effect: 2 }, { earned: true, running: true, starEffect: 1 }, false],
  [{ Star: 3, Effect: 2 }, { earned: true, running: true, starEffect: 3 }, true],
  [{ Star: 3, Effect: 2 }, { earned: true, running: true, starEffect: 4 }, false],
  [{ Star: -1, Effect: 0 }, {}, true],
  [{ Star: -1, Effect: 0 }, { earned: true, running: true }, false],
  [{ Star: -1, Effect: 4 }, { earned: true, running: true, starEffect: 3 }, true],
  [{ Star: -1, Effect: 4 }, { earned: true }, true],
])('star %o after %o', (star, rewards, shown) => {
  expect(isStarVisible(star, { ...none, ...rewards })).toBe(shown)
})

test.each([
  [{ Medal: 2, Effect: 0 }, { stars: 1 }, false],
  [{ Medal: 2, Effect: 0 }, { stars: 3 }, true],
  [{ Medal: 3, Effect: 2 }, { stars: 3, medalEffect: 2 }, false],
  [{ Medal: -3, Effect: 0 }, { stars: 2 }, true],
  [{ Medal: -3, Effect: 0 }, { stars: 3 }, false],
])('medal %o with %o', (medal, rewards, shown) => {
  expect(isMedalVisible(medal, { ...none, ...rewards })).toBe(shown)
})

test.each([
  ['mainwindow', 4, 1, 123, [['mainwindow1', 5]]],
  ['mainwindow1', 7, 3, 123, [['mainwindow', 6]]],
  ['mainwindow1', 7, 1, 1230, [['mainwindow', 7]]],
  ['mainwindow', 4, 1, 12, []],
  [
    'mainwindow2',
    9,
    2,
    123,
    [
      ['mainwindow', 7],
      ['mainwindow1', 8],
    ],
  ],
  ['mainwindow2', 9, 4, 13, [['mainwindow', 8]]],
  ['mainwindow1', 9, 4, 13, []],
  ['mainwindow1', 9, 2, 230, [['mainwindow2', 9]]],
  ['mainwindow', 9, 0, 123, []],
] as const)('%s on page %i of split %i with link %i', (from, at, split, link, moved) => {
  expect(linkedPages(from, at, split, link).map(({ pane, page }) => [pane, page])).toEqual(moved)
})

test('of stretches of a video the one that began last speaks; a text that lists none has none', () => {
  const cues = playedCues({ Pictype: mediaKinds.video, Audioids: '[{"ID":2,"T1":"4","T2":"8"},{"ID":1,"T1":"2","T2":"5"}]' })
  expect([1, 2, 4.5, 8, 9].map((time) => cueAt(cues, time)?.ID)).toEqual([undefined, 1, 2, 2, undefined])
  expect(['', '{}', '[', '[]'].flatMap((Audioids) => playedCues({ Pictype: mediaKinds.video, Audioids }))).toEqual([])
})

test('elements lead to pages, to the web and to the question board, nowhere else', () => {
  const links = ['3', ' https://a.cn/b ', 'www.a.cn/b', '【AI】', 'javascript:alert(1)', 'file:///etc/passwd', 'a.cn:x', '']
  expect(links.map((Link) => linkOf({ Link }))).toEqual([
    { page: 3 },
    { address: 'https://a.cn/b' },
    { address: 'https://www.a.cn/b' },
    'board',
    undefined,
    undefined,
    undefined,
    undefined,
  ])
})

test('a page is mute where nothing is heard, watched, asked or timed', () => {
  const cases: [Partial<Item>, boolean][] = [
    [{ Pictype: mediaKinds.picture, itemvs: [element({ Title: '春' })] }, true],
    [{ Staytime: 5 }, false],
    [{ itemvs: [element({ Staytime: 3 })] }, false],
    [{ itemvs: [element({ Aufilename: 'a.mp3' })] }, false],
    [{ itemvstatics: [element({ Pictype: mediaKinds.video })] }, false],
    [{ itemvs: [element({ Content: '3' })] }, false],
  ]
  expect(cases.map(([fields]) => isMute(page(fields)))).toEqual(cases.map(([, mute]) => mute))
})
