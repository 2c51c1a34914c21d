import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { EventBus } from './eventBus'

test('a component that leaves takes only its own subscription with it', () => {
  const heard = vi.fn()
  const [left, right] = [effectScope(), effectScope()]
  left.run(() => EventBus.on('seek-audio', heard))
  right.run(() => EventBus.on('seek-audio', heard))

  EventBus.emit('seek-audio', 3)
  expect(heard).toHaveBeenCalledTimes(2)
  left.stop()
  EventBus.emit('seek-audio', 5)
  expect(heard).toHaveBeenCalledTimes(3)
  right.stop()
  EventBus.emit('seek-audio', 7)
  expect(heard.mock.calls).toEqual([[3], [3], [5]])
})
