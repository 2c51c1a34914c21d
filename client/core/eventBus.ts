import { getCurrentScope, onScopeDispose } from 'vue'

/** The application-wide events, each with its payload. */
interface Events {
  // Commands to the shared audio player. Times are in seconds.
  'play-audio': void
  'pause-audio': void
  'stop-audio': void
  'seek-audio': number
  // Events from the shared audio player.
  'audio-time-update': number
  'audio-loaded': { duration: number }
  'audio-ended': void
}

type Handler = (payload: never) => void
const handlers: { [E in keyof Events]?: Set<Handler> } = {}

export const EventBus = {
  /** Subscribes until the calling component is unmounted or the returned function is called. */
  on<E extends keyof Events>(event: E, handler: (payload: Events[E]) => void): () => void {
    const subscribers = (handlers[event] ??= new Set())
    // Each subscription gets its own wrapper, so that ending one never ends another with the same handler.
    const wrapper = (payload: Events[E]) => handler(payload)
    subscribers.add(wrapper)
    const off = () => void subscribers.delete(wrapper)
    if (getCurrentScope()) onScopeDispose(off)
    return off
  },
  emit<E extends keyof Events>(event: E, ...payload: Events[E] extends void ? [] : [Events[E]]) {
    for (const handler of handlers[event] ?? []) handler(payload[0] as never)
  },
}
