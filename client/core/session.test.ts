/*
 * Runs the session functions on a plain `common` with mocked requests, and checks who is signed in
 * afterwards. Each test starts with `ming` signed in, which also resets the guest fields.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { user } from '../../records/user'

const guestState = { userID: 0, realName: '', token: '', role: 0, Olright: '', filmlist: '' }
/**
 * A copy, so that signing in leaves `guestState` blank for comparison.
 */
const common = { ...guestState }
const api = { getUserList: vi.fn(), logout: vi.fn(), testtoken: vi.fn() }
vi.mock('./common', () => ({ common, guestState }))
vi.mock('./api/user', () => api)
vi.mock('./api/connection', () => api)
const { loadUser, resumeSession, signIn, signOut } = await import('./session')

const ming = { ...user, ID: 7, Role: 2, Realname: '小明', Token: 't7' } as never
const hong = { ...user, ID: 8, Role: 3, Realname: '小红', Token: 't8' } as never
beforeEach(() => signIn(ming))

test('nothing of the former user stays', async () => {
  expect(common).toMatchObject({ userID: 7, role: 2, token: 't7', realName: '小明' })
  common.filmlist = '3,4'
  signIn(hong)
  expect(common).toMatchObject({ userID: 8, role: 3, realName: '小红', filmlist: '' })

  api.logout.mockRejectedValue(new Error('no network'))
  // The token 't8' makes `signOut` call `logout`, whose rejection `allSettled` absorbs.
  await signOut()
  expect(common).toMatchObject(guestState)
})

test('a reply about somebody who has left is not taken for the one who came', async () => {
  api.getUserList.mockImplementation(async () => {
    // `loadUser` asked for ID 7 but finds 8 afterwards, so it drops the reply.
    signIn(hong)
    return [ming]
  })
  await loadUser()
  expect(common).toMatchObject({ userID: 8, realName: '小红' })
})

test('a sign-in that the server no longer knows ends', async () => {
  api.testtoken.mockResolvedValue(false)
  // With `userID` back at 0, `loadUser` requests nothing.
  await resumeSession()
  expect(common).toMatchObject(guestState)
})
