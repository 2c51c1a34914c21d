import { expect, test } from 'vitest'
import { changesOfAnswers } from './answers'
import { type Item, item, itemReplyFields } from './item'
import { type Item0, item0, item0ReplyFields } from './item0'
import { lessonTypes } from './lesson'

const car = { Title: '汽车', Picfilename: '', Aufilename: '1.mp3', Autxt: '汽车', Auwritten: '汽车' }

/** Returns what an answer takes over when 汽车 changes. */
function change(answer: Partial<Item0>, now: Partial<Item>, Type: number = lessonTypes.steps) {
  const answers = [{ ...item0, ...item0ReplyFields, ID: 7, ...car, ...answer }]
  const question = { ...item, ...itemReplyFields, itemvs: answers }
  const [changed] = changesOfAnswers({ Type, itemvs: [question] }, { ...question, ...car }, { ...question, ...car, ...now })
  return changed
}

test.each<[string, Partial<Item0>, Partial<Item>, object | undefined]>([
  ['a word', {}, { Title: '小汽车' }, { title: '小汽车' }],
  ['only what was its word', { Title: '火车' }, { Title: '小汽车', Picfilename: '1.png' }, undefined],
  ['a first picture', {}, { Picfilename: '1.png' }, { picfilename: '1.png' }],
  ['no picture in place of its own', { Picfilename: '2.png' }, { Picfilename: '1.png' }, undefined],
  ['a first voice', { Aufilename: '' }, { Aufilename: '2.mp3' }, { aufilename: '2.mp3' }],
  ['a voice in place of an equal one', { Aufilename: '3.mp3' }, { Aufilename: '2.mp3' }, { aufilename: '2.mp3' }],
  ['no voice in place of a recording', { Aufilename: '3.mp3', Auwritten: '' }, { Aufilename: '2.mp3' }, undefined],
  ['nothing that was deleted', {}, { Aufilename: '' }, undefined],
  ['all at once', {}, { Title: '车', Aufilename: '2.mp3' }, { title: '车', aufilename: '2.mp3' }],
])('an answer takes over %s', (_, answer, now, expected) =>
  expect(change(answer, now)).toEqual(expected && { id: 7, ...expected }),
)

/** Three questions, the last one a copy of the first. Each has its own word as the right answer, and the others as wrong ones. */
function questions() {
  const words = [
    { ...car, Title: '汽车', Picfilename: 'car.png' },
    { ...car, Title: '火车', Picfilename: 'train.png' },
    { ...car, Title: '飞机', Picfilename: 'plane.png' },
  ]
  let ID = 0
  const answersTo = (word: object) =>
    [word, ...words.filter((other) => other !== word)].map((each) => ({ ...item0, ...item0ReplyFields, ...each, ID: ++ID }))
  const all = [...words, words[0]!].map((word) => ({ ...item, ...itemReplyFields, ...word, itemvs: answersTo(word) }))
  return all.map((question, i) => ({ ...question, ID: 100 + i }))
}

test.each([
  ['a copy is renamed', '3 公共汽车'],
  ['a copy is renamed, and back', '3 公共汽车, 3 汽车'],
  ['the original of a copy is renamed', '0 公共汽车'],
  ['two words are swapped', '3 船, 0 火车, 1 汽车'],
  ['a word becomes another, and itself again', '3 船, 0 火车, 0 汽车'],
])('when %s, all answers are those of their words', (_, renames) => {
  const itemvs = questions()
  for (const [at, Title] of renames.split(', ').map((rename) => rename.split(' ') as [string, string])) {
    const question = itemvs[Number(at)]!
    const changes = changesOfAnswers({ Type: lessonTypes.steps, itemvs }, question, { ...question, Title })
    for (const answer of itemvs.flatMap((each) => each.itemvs))
      answer.Title = changes.find(({ id }) => id === answer.ID)?.title ?? answer.Title
    question.Title = Title
  }
  const nameOf = ({ Title, Picfilename }: Partial<Item>) => `${Title} ${Picfilename}`
  const words = itemvs.map(nameOf)
  for (const question of itemvs) {
    expect(nameOf(question.itemvs[0]!)).toBe(nameOf(question))
    for (const answer of question.itemvs) expect(words).toContain(nameOf(answer))
  }
})

test('only the answers of a step lesson are made from its questions', () =>
  expect(change({}, { Title: '车' }, lessonTypes.sorting)).toBe(undefined))
