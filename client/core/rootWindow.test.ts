/*
 * Checks the order in which `setActivePane` stops, saves and switches, and which screen stays
 * registered when two overlap in one pane. A plain object replaces `common` and is reset before
 * each test, while `rootWindow` carries its panes over.
 */
import { createApp, effectScope } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ScreenName } from './rootWindow'

const common = { activewindow: 'mainwindow', stay: 0 }
vi.mock('./common', () => ({ common }))
/**
 * Imported only once `common` is initialised, because the mock's factory reads it.
 */
const { activePane, rootWindow, setActivePane } = await import('./rootWindow')
const { usePane } = await import('./pane')

beforeEach(() => Object.assign(common, { activewindow: 'mainwindow', stay: 0 }))

test('before another pane becomes the active one everything stops and what was drawn is kept', async () => {
  const done: string[] = []
  const screen = (myself: ScreenName) => ({
    myself,
    stop: () => void done.push(`${myself} stops`),
    // Noting the active pane here proves that saving precedes the switch.
    savehand: async () => void done.push(`${myself} keeps, ${common.activewindow} active`),
  })
  rootWindow.panes.mainwindow = screen('dict')
  rootWindow.panes.mainwindow1 = screen('showlitem')

  await setActivePane('mainwindow')
  expect(done).toEqual([])
  await setActivePane('mainwindow1')
  expect(done).toEqual(['dict stops', 'showlitem stops', 'dict keeps, mainwindow active'])
  expect([common.stay, activePane()?.myself]).toEqual([1, 'showlitem'])
})

function open(myself: ScreenName) {
  const scope = effectScope()
  // `usePane` needs the scope for `onScopeDispose` and the app context for `inject`, which falls
  // back to 'mainwindow'.
  scope.run(() => createApp({}).runWithContext(() => usePane({ myself })))
  return scope
}

test('a screen that leaves late does not take its successor with it', () => {
  const former = open('dict')
  const next = open('itemdesign')
  former.stop()
  expect(activePane()?.myself).toBe('itemdesign')
  next.stop()
  expect(activePane()).toBeUndefined()
})
