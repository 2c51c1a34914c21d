import { EventBus } from './eventBus'

/** The one audio element that narrates; all panes share it. */
export const myAudio = new Audio()

/** Somebody has paused the sound here, and resumes it. */
let isHeld = false
export function holdAudio() {
  isHeld = true
  myAudio.pause()
}
myAudio.addEventListener('play', () => (isHeld = false))

/** Returns whether the device has paused the sound, for a call or because the headphones were pulled out. */
export const isPausedByDevice = () => myAudio.paused && !myAudio.ended && !isHeld

EventBus.on('play-audio', () => void myAudio.play().catch(console.error))
EventBus.on('pause-audio', holdAudio)
EventBus.on('stop-audio', () => {
  holdAudio()
  myAudio.currentTime = 0
})
EventBus.on('seek-audio', (seconds) => {
  if (myAudio.duration) myAudio.currentTime = seconds
})

myAudio.addEventListener('timeupdate', () => EventBus.emit('audio-time-update', myAudio.currentTime))
myAudio.addEventListener('loadedmetadata', () => EventBus.emit('audio-loaded', myAudio))
myAudio.addEventListener('ended', () => EventBus.emit('audio-ended'))
