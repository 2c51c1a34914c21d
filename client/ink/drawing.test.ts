import { expect, test, vi } from 'vitest'
import { createDrawing } from './drawing'
import { createTools } from './tools'

vi.mock('../core/api/http', () => ({ withSpinner: (work: unknown) => work }))
vi.mock('../kit/messages', () => ({ notifyFailure: () => () => undefined }))

const drawingOn = (bitmap: object, strokes: object[] = []) =>
  createDrawing({
    bitmap: { version: 'data:old', cleared: () => '', merging: new Map(), settled: async () => 'data:old', ...bitmap } as never,
    tools: createTools(),
    overlay: {} as never,
    view: { show: () => () => undefined } as never,
    pad: () => ({ toData: () => strokes, isDrawing: () => false, clearSignature: () => undefined }) as never,
    size: () => ({ width: 100, height: 100 }),
    density: () => 1,
    padArea: () => undefined,
    onChange: () => undefined,
  })

test('a full page that is cleared does not come back if the browser is closed while its strokes are still merged', () => {
  const noted = new Set<object>()
  const strokes = [{}, {}]
  strokes.forEach((stroke) => noted.add(stroke))
  const never = () => new Promise<never>(() => undefined)
  const notes = {
    drop: (dropped: object[]) => dropped.forEach((stroke) => noted.delete(stroke)),
    replace: (note: object) => noted.add(note),
  }
  const drawing = drawingOn({ change: never, replace: never, notes }, strokes)
  void drawing.handleReset()
  expect([...noted]).toEqual([{ picture: '' }])
})

test('while a page is still being cleared, a second tap on 撤销 takes back no more than the first', async () => {
  const undo = vi.fn(async () => true)
  let clear!: () => void
  const drawing = drawingOn({ undo, replace: () => new Promise<void>((resolve) => (clear = resolve)) })
  const cleared = drawing.handleReset()
  for (const _ of ['first', 'second']) await drawing.undoshouxie()
  expect(undo).toHaveBeenCalledTimes(1)
  clear()
  await cleared
  for (const _ of ['third', 'fourth']) await drawing.undoshouxie()
  expect(undo).toHaveBeenCalledTimes(3)
})
