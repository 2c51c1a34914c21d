import { EventBus } from './eventBus'

/** The one audio element that narrates; all panes share it. */
export const myAudio = new Audio()

EventBus.on('play-audio', () => void myAudio.play().catch(console.error))
EventBus.on('pause-audio', () => myAudio.pause())
EventBus.on('stop-audio', () => {
  myAudio.pause()
  myAudio.currentTime = 0
})
EventBus.on('seek-audio', (seconds) => {
  if (myAudio.duration) myAudio.currentTime = seconds
})

myAudio.addEventListener('timeupdate', () => EventBus.emit('audio-time-update', myAudio.currentTime))
myAudio.addEventListener('loadedmetadata', () =>
  EventBus.emit('audio-loaded', { duration: myAudio.duration, src: myAudio.currentSrc }),
)
myAudio.addEventListener('play', () => EventBus.emit('audio-play'))
myAudio.addEventListener('pause', () => EventBus.emit('audio-pause'))
myAudio.addEventListener('ended', () => EventBus.emit('audio-ended'))
