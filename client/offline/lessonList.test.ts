import { beforeEach, expect, test, vi } from 'vitest'

vi.mock('../core/files/worker', () => ({ runWorker: vi.fn() }))
vi.mock('./packWorker?worker&inline', () => ({ default: vi.fn(function () {}) }))
vi.mock('../core/common', () => ({ common: { pictypes: '.png' } }))
vi.mock('../core/api/http', () => ({ withSpinner: (work: unknown) => work }))
vi.mock('../kit/messages', () => ({}))
vi.mock('./pageImage', () => ({ toPageImage: async (file: File) => ({ file, thumbnail: file, extension: 'png' }) }))
vi.mock('../lessons/exportFile', () => ({ askFileName: async () => '春.vorn', saveLessonFile: vi.fn() }))
const { runWorker } = await import('../core/files/worker')
const { completeLesson } = await import('./copies')
const { addLessons, exportLessons, removeLessons } = await import('./lessonList')
const { lessonsFromFile } = await import('./lessonsFromFile')
const { putSound } = await import('./media')
const { urlsIn } = await import('./objectUrls')
const { takeSnapshots } = await import('./snapshots')
const { lessons } = await import('./store')

const revoke = vi.spyOn(URL, 'revokeObjectURL').mockReturnValue()
const released = () => revoke.mock.calls.flat()

beforeEach(async () => {
  revoke.mockClear()
  lessons.value = []
  const Extra = { Aufilecontent: 'blob:deep' }
  addLessons([completeLesson({ ID: 1, itemvs: [{ ID: 2, Auid: 3 }] }), completeLesson({ ID: 4, Extra })], true)
  await takeSnapshots(lessons.value)
})

test('a closed lesson takes along what was replaced in it at once, and another keeps what only its file knows', async () => {
  const { Auid } = lessons.value[0]!.itemvs[0]!
  const put = () => putSound(Auid, new File(['sound'], 'a.mp3'))
  const sounds = [await put(), await put()]
  removeLessons([lessons.value[0]!])
  await vi.waitFor(() => expect(released()).toEqual(expect.arrayContaining(sounds)))
  expect(released()).not.toContain('blob:deep')
})

test('a file that is being made has the media of a lesson that is closed meanwhile', async () => {
  let finish = () => {}
  vi.mocked(runWorker).mockReturnValue(new Promise((resolve) => (finish = () => resolve({ file: new Blob(), unreadable: [] }))))
  const [, lesson] = lessons.value
  void exportLessons([lesson!], async () => true)
  await vi.waitFor(() => expect(runWorker).toHaveBeenCalled())
  removeLessons([lesson!])
  await new Promise((done) => setTimeout(done))
  expect(released()).not.toContain('blob:deep')
  finish()
  await vi.waitFor(() => expect(released()).toContain('blob:deep'))
})

test('photos that are still being opened stay when a lesson is closed', async () => {
  const opening = urlsIn(await lessonsFromFile(new File([], '梨.png')))
  removeLessons(lessons.value)
  await vi.waitFor(() => expect(released()).toContain('blob:deep'))
  expect(opening.size).toBe(2)
  expect(released().filter((url) => opening.has(url))).toEqual([])
})
