import { type Component, defineAsyncComponent } from 'vue'
import { Refused } from './api/http'
import { failures, pauses } from './api/send'
import { isOutdated } from './files/fetchWhole'
import { report } from './report'
import { dropWork, mayLeave } from './unsaved'

const retryMs = 10_000
/** Each of a screen's dozens of files is tried several times, and those that arrived are kept. */
const maxTries = 4

/** The server has a newer client, and the code of this one is gone. */
export class Outdated extends Refused {}

/**
 * Loads code that is imported on demand, and tries again when the network fails. When the server has a newer client, the page
 * is loaded anew, once all work is saved.
 */
export async function loadCode<T>(load: () => Promise<T>): Promise<T> {
  for (let tries = 0; tries < maxTries; tries++) {
    try {
      return await load()
    } catch {
      if (await isOutdated().catch(() => false)) {
        if (await mayLeave('tab')) {
          dropWork()
          // The router first puts the screen that was asked for into the address.
          setTimeout(() => location.reload())
        } else report.error('系统已更新，请保存后刷新页面！')
        throw new Outdated()
      }
      await new Promise((resolve) => setTimeout(resolve, pauses[tries] ?? pauses.at(-1)))
    }
  }
  report.error(failures.unreachable)
  throw new Refused()
}

/** Returns a component that is loaded when it is first shown. After a failure it comes by itself when the network is back. */
export const loadedComponent = <C extends Component>(load: () => Promise<{ default: C }>) =>
  defineAsyncComponent<C>({
    loader: () => loadCode(load),
    onError: (error, retry, fail) => (error instanceof Outdated ? fail() : void setTimeout(retry, retryMs)),
  })
