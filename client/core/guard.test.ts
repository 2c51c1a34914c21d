import { expect, test, vi } from 'vitest'

vi.mock('./common', () => ({ common: {} }))
const { isPublic, screenKind } = await import('./guard')

test.each([
  ['/home', true],
  ['/Home/', true],
  ['/showlessonread/', true],
  ['/showlessonreme', true],
  ['/Dict', true],
  ['/audiocut', true],
  ['/', true],
  ['/homeuser', false],
  ['/homeadmin', false],
  ['/dictionary', false],
  ['/lessonmgmt', false],
  ['/itemdesign', false],
])('%s is open to guests: %s', (path, expected) => expect(isPublic(path)).toBe(expected))

test.each([
  ['/ShowLessonRead/?lid=3', ['showLesson']],
  ['/itemdesign?lid=3', ['showItemdesign']],
  ['/kidrecordshow', ['showRecord']],
  ['/Dict', ['showDict']],
  ['/dict?lid=12&from=homelesson', ['showWriting']],
  ['/dict?from=offlinefile', ['showWriting']],
  ['/dict?from=home', ['showDict']],
  ['/lessonitemmgmt/?lid=3', ['showLitem']],
  ['/kidrecord', []],
])('%s is %j', (route, expected) => {
  const kinds = Object.entries(screenKind(route))
  expect(kinds.filter(([, on]) => on).map(([kind]) => kind)).toEqual(expected)
})
