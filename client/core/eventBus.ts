import { getCurrentScope, onScopeDispose } from 'vue'

/** What travels through the application-wide channel, with what each event carries. */
interface Events {
  // To the shared audio player; seconds.
  'play-audio': void
  'pause-audio': void
  'stop-audio': void
  'seek-audio': number
  // From it; seconds.
  'audio-time-update': number
  'audio-loaded': { duration: number; src: string }
  'audio-play': void
  'audio-pause': void
  'audio-ended': void
  /** another pane is the active one, or the window was split anew */
  'activewindow-changed': void
  /** the whiteboard is to open on a picture of the library; its size in pixels */
  'edit-picture': { id: number; filename: string; width: number; height: number }
}

type Handler = (payload: never) => void
const handlers: { [E in keyof Events]?: Set<Handler> } = {}

export const EventBus = {
  /** Listens until the component that asked is gone, or until the function answered here is called. */
  on<E extends keyof Events>(event: E, handler: (payload: Events[E]) => void): () => void {
    const listening = (handlers[event] ??= new Set())
    // A function of its own for each call, so that ending one subscription never ends another's.
    const own = (payload: Events[E]) => handler(payload)
    listening.add(own)
    const off = () => void listening.delete(own)
    if (getCurrentScope()) onScopeDispose(off)
    return off
  },
  emit<E extends keyof Events>(event: E, ...payload: Events[E] extends void ? [] : [Events[E]]) {
    for (const handler of handlers[event] ?? []) handler(payload[0] as never)
  },
}
