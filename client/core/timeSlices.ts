/** How long work goes on before the page gets its turn, in milliseconds. */
const timeSlice = 8

/** Waits for a task of its own. Unlike a timer, a message is not delayed in a hidden tab. */
export const nextTask = () =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', resolve)
    port1.start()
    port2.postMessage(null)
  })

/** Short loops that follow one another share a slice. */
let sliceEnd = 0

/** Yields the items for a loop that would otherwise freeze the page, and lets the page react before and between them. */
export async function* inTimeSlices<Item>(items: Iterable<Item>) {
  for (const item of items) {
    if (performance.now() > sliceEnd) {
      await nextTask()
      sliceEnd = performance.now() + timeSlice
    }
    yield item
  }
}
