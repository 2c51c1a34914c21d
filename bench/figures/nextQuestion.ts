import { lessonTypes } from '../../records/lesson'
import { element, lessonPage } from '../../tests/reader/lessons'
import type { Figure, Fixture } from '../main'
import { medianClickTime, openLesson } from '../reading'

const moves = 60

/** The review of a lesson of 200 questions moves on: from the click until the next question is painted. */
export default async function nextQuestion(fixture: Fixture): Promise<Figure[]> {
  const answers = () => [...'天地人山水火日月'].map((Title, i) => element({ Title, Correct: Number(i === 0) }))
  const itemvs = Array.from({ length: 200 }, (_, i) => lessonPage({ Title: `第${i + 1}题`, elements: answers() }))
  const page = await openLesson(fixture, { Type: lessonTypes.steps, itemvs })
  await page.getByRole('button', { name: '复习' }).click()
  const value = await medianClickTime(page, Array(moves).fill('下一题'))
  await page.close()
  return [{ label: 'a lesson of 200 questions moves to the next', value, unit: 'ms', max: 50 }]
}
