import { expect, test, vi } from 'vitest'
import { createDrawing } from './drawing'
import { createTools } from './tools'

vi.mock('../core/api/http', () => ({ withSpinner: (work: unknown) => work }))
vi.mock('../kit/messages', () => ({ notifyFailure: () => () => undefined }))

test('a full page that is cleared does not come back if the browser is closed while its strokes are still merged', () => {
  const noted = new Set<object>()
  const strokes = [{}, {}]
  strokes.forEach((stroke) => noted.add(stroke))
  const never = () => new Promise<never>(() => undefined)
  const drawing = createDrawing({
    bitmap: {
      version: 'data:old',
      cleared: () => '',
      merging: new Map(),
      change: never,
      replace: never,
      notes: {
        drop: (dropped: object[]) => dropped.forEach((stroke) => noted.delete(stroke)),
        replace: (note: object) => noted.add(note),
      },
    } as never,
    tools: createTools(),
    overlay: {} as never,
    view: { show: () => () => undefined } as never,
    pad: () => ({ toData: () => strokes, isDrawing: () => false, clearSignature: () => undefined }) as never,
    size: () => ({ width: 100, height: 100 }),
    density: () => 1,
    padArea: () => undefined,
    onChange: () => undefined,
  })
  void drawing.handleReset()
  expect([...noted]).toEqual([{ picture: '' }])
})
