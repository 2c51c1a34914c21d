/*
 * Plays 500 random lessons from start to end without a page, doing at each turn what waysOn calls
 * due. A seed fixes the lesson, the settings, the role and the answers, so a failing run can be
 * repeated. openStep stands in for the view of the current step and drives the real queues, while
 * sound, messages and saving are mocked. The role and the current step are shared state, which the
 * code under test reads as it goes.
 */
import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { type Item, item, itemReplyFields } from '../../records/item'
import { answerKinds, item0, item0ReplyFields } from '../../records/item0'
import { type Lesson, lesson, lessonReplyFields, lessonTypes } from '../../records/lesson'
import { type Lessonstep, lessonstep, playableSettings, stepKinds, stepsOf } from '../../records/lessonstep'
import { isOneOf } from '../../records/record'
import { roles } from '../../records/user'

/**
 * vi.mock factories are moved above the imports, so what they use has to be hoisted as well.
 */
const common = vi.hoisted(() => ({ role: 0 }))
const saverecord = vi.hoisted(() => vi.fn<() => Promise<void>>())
vi.mock('../core/common', () => ({ common }))
vi.mock('../kit/messages', () => ({ notifyError() {}, notifySuccess() {} }))
// playVerdict returns nothing, so showVerdict skips its wait of one second, and untilSilent
// resolves at once.
vi.mock('./narrator', () => ({ narrate() {}, playVerdict() {}, stopNarration() {}, async untilSilent() {} }))
vi.mock('./resultSaver', () => ({ createResultSaver: () => ({ canSave: true, saverecord }) }))
const { createExercise } = await import('./exercise')
const { useQuestionQueue } = await import('./useQuestionQueue')
const { useRecognisedAnswers } = await import('./useRecognisedAnswers')
const { rootWindow } = await import('../core/rootWindow')
const { waysOn } = await import('./waysOn')

type Exercise = ReturnType<typeof createExercise>

/** Returns random whole numbers below a limit, the same ones for the same seed. */
function randomNumbers(seed: number) {
  let state = seed
  return (limit: number) => {
    // Math.imul keeps the product to 32 bits and >>> 0 makes the sum unsigned, so the quotient
    // below stays under 1 and the result under the limit. Seed 1 gives 1015568748, about 0.236 of
    // the range, so random(3) is 0 and the first lesson has one question.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
}
type Random = ReturnType<typeof randomNumbers>

/**
 * A question may have no answers or no voice, which covers the cases where it can be passed at
 * once. Answer IDs stay unique across the lesson: the third answer of question 2 is 22.
 */
function randomLesson(random: Random): Lesson {
  const itemvs = Array.from({ length: 1 + random(3) }, (_, question) => ({
    ...item,
    ...itemReplyFields,
    ID: question + 1,
    Aufilename: random(2) ? 'voice' : '',
    itemvs: Array.from({ length: random(4) }, (_, answer) => ({
      ...item0,
      ...item0ReplyFields,
      ID: 10 * (question + 1) + answer,
      Correct: random(3) ? answerKinds.right : answerKinds.wrong,
    })),
  }))
  const types = [lessonTypes.steps, lessonTypes.fillIn, lessonTypes.sorting, lessonTypes.relations]
  return { ...lesson, ...lessonReplyFields, ID: 1, Type: types[random(4)]!, Quo: random(2), itemvs }
}

function randomSettings(random: Random, type: number): Lessonstep {
  // Steps are switched on or off, repeats range from 0 to 2, and other fields keep their defaults.
  const change = (field: string, value: number) => {
    if (field.startsWith('Step')) return random(2)
    return field.startsWith('Repeat') ? random(3) : value
  }
  const settings = Object.entries(lessonstep).map(([field, value]) => [field, change(field, value)])
  return playableSettings([{ ...(Object.fromEntries(settings) as Lessonstep), Skipable: random(2) }], type, true)
}

/** Returns a step as far as it matters for going on: where the child stands in it, and what he does there. */
function openStep(exercise: Exercise, random: Random) {
  const step = rootWindow.curStep
  const props = { exercise, step }
  if (isOneOf<number>([stepKinds.readAloud, stepKinds.copy, stepKinds.dictation], step)) {
    const { queue, handIn } = useRecognisedAnswers(props)
    // For a guest handIn returns without judging, so such a step moves on because its questions
    // are passable from the start.
    return { queue, act: () => handIn(async () => ({ note: '', isRight: !random(3) })) }
  }
  if (isOneOf<number>([stepKinds.review, stepKinds.test, stepKinds.sorting, stepKinds.relations], step)) {
    let missing = 0
    const prepare = ({ itemvs = [] }: Item) => (missing = itemvs.length)
    const queue = useQuestionQueue(props, { prepare, missing: () => missing, closingNarration: true })
    const act = () => {
      const isRight = !random(3)
      // The queue's judge has no guard of its own, so a busy queue must be left alone. The
      // callback lowers the count before judge checks whether the question is over.
      if (!queue.isBusy) queue.judge({ isRight }, async () => (missing -= Number(isRight)))
    }
    return { queue, act }
  }
  // The others show cards, and are done when all were opened.
  let cards = step === stepKinds.summary ? 0 : exercise.lesson.itemvs!.length
  // With two cards the first call leaves 1 and stops there; the second reaches 0 and finishes the
  // step.
  return { isDone: () => !cards, act: () => --cards || exercise.finishStep() }
}

test('whatever the steps, the locks and the answers, a child who does what is due reaches the end, and his results are saved', async () => {
  for (let seed = 1; seed <= 500; seed++) {
    const random = randomNumbers(seed)
    const played = randomLesson(random)
    const settings = randomSettings(random, played.Type)
    // Set before any step is opened, because useRecognisedAnswers reads the role during its setup.
    common.role = random(4) ? roles.student : roles.guest
    saverecord.mockClear()
    const exercise = createExercise(played, settings, { showItem: async () => {}, askForAnswer: async () => undefined })
    const walked: string[] = []
    for (let isEnd = false; !isEnd;) {
      // One scope for each step, stopped on leaving it, or the watchers of old steps would go on
      // reacting to the exercise.
      const scope = effectScope()
      const entry = exercise.entries
      const { queue, isDone, act } = scope.run(() => openStep(exercise, random))!
      while (!isEnd && exercise.entries === entry) {
        const standing = { isDone: queue?.isFinished ?? isDone!(), isPassable: !!queue?.isPassable }
        const ways = waysOn({ ...standing, hasNextStep: !!exercise.neighbour(1), isLocked: !settings.Skipable })
        walked.push(`${rootWindow.curStep}:${ways.due}`)
        // Turns an endless walk into a failure that names the seed and the last nine moves.
        expect(walked.length, `seed ${seed} goes round: ${walked.slice(-9).join(' ')}`).toBeLessThan(1000)
        if (ways.due === 'task') act()
        if (ways.due === 'question') queue!.forword0()
        if (ways.due === 'step') exercise.forword1()
        isEnd = ways.end
        // Lets the pending promises of an answer settle. Without this pause the queue would stay
        // busy and the loop would never see it move on.
        await new Promise(setImmediate)
      }
      scope.stop()
    }
    expect(rootWindow.curStep).toBe(stepsOf(played.Type, settings).at(-1)!.step)
    exercise.end()
    // A locked lesson is saved exactly once, whatever the role, and one with free skipping not at
    // all.
    expect(saverecord).toHaveBeenCalledTimes(settings.Skipable ? 0 : 1)
  }
})
