/*
 * Runs `persist` on a reactive object with a Map in place of `localStorage`, checking what it
 * restores and what later assignments write.
 */
import { reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { persist } from './persist'

test('fields are restored as the kind they are, and every change is kept at once', () => {
  const stored = new Map([
    ['ID', '7'],
    ['Realname', '小明'],
    ['orient1', 'x'],
  ])
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  })
  const state = reactive({ userID: 0, realName: '', orient1: 0, randstr: '99' })
  persist(state, { ID: 'userID', Realname: 'realName', orient1: 'orient1', randstr: 'randstr' })
  // 'x' gives NaN, which becomes 0 because the field held a number.
  expect(state).toEqual({ userID: 7, realName: '小明', orient1: 0, randstr: '99' })
  expect(stored.get('randstr')).toBe('99')

  Object.assign(state, { userID: 0, realName: '', orient1: 2 })
  // Falsy values remove their keys, at once since the watchers flush synchronously.
  expect(Object.fromEntries(stored)).toEqual({ orient1: '2', randstr: '99' })
})
