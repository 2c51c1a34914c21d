import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'

const common = vi.hoisted(() => ({ userID: 0, token: '' }))
vi.mock('./common', () => ({ common }))
const { guard, isPublic, screenKind } = await import('./guard')

test('who is signed out while his screen is being loaded comes to the public home', async () => {
  Object.assign(common, { userID: 7, token: 'old' })
  const loadScreen = async () => (Object.assign(common, { userID: 0, token: '' }), {})
  const routes = [
    { path: '/home', component: {} },
    { path: '/homekid', component: loadScreen },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  guard(router)
  await router.push('/homekid')
  expect(router.currentRoute.value.path).toBe('/home')
})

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
