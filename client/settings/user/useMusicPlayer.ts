import { computed, onScopeDispose, proxyRefs, ref, watchEffect } from 'vue'
import type { Audio as Piece } from '../../../records/media'
import { common } from '../../core/common'
import { notifyWarning } from '../../kit/messages'
import { useTask, wait } from '../../play/task'

const secondsBetweenPieces = 3

/** Plays the selected pieces of the user's music, and the speech tab's trials, on one audio element of its own. */
export function useMusicPlayer(pieces: () => readonly Piece[]) {
  const audio = new Audio()
  const pauseBetweenPieces = useTask()
  const voicespeed = ref(1)
  const percent = ref(0)
  const hasPiece = ref(false)
  /** While this is set, the end of a piece or of a trial leads to the next piece. */
  let continues = false

  /** The selected pieces, in the order of their selection. */
  const selected = computed({
    get: () => common.audiolist.split(',').flatMap((id) => pieces().find(({ ID }) => ID === Number(id)) ?? []),
    set: (selection) => (common.audiolist = selection.map(({ ID }) => ID).join()),
  })
  const currentIndex = () => selected.value.findIndex(({ ID }) => ID === common.audioid)

  watchEffect(() => {
    audio.volume = common.volumebg / 100
    // Loading a file resets the rate to the default rate.
    audio.playbackRate = audio.defaultPlaybackRate = voicespeed.value
  })

  function play(file?: string) {
    pauseBetweenPieces.stop()
    if (file !== undefined) audio.src = file
    // A file that can't be played also raises the `error` event, which is handled below.
    audio.play().catch(console.warn)
  }

  function playPiece(piece: Piece | undefined) {
    continues = !!piece
    if (!piece) return
    common.audioid = piece.ID
    hasPiece.value = true
    play(piece.Filename)
  }

  const nextPiece = () =>
    common.audiosingle
      ? pieces().find(({ ID }) => ID === common.audioid)
      : (selected.value[currentIndex() + 1] ?? selected.value[0])

  function finishPiece() {
    percent.value = 0
    if (!continues) return
    pauseBetweenPieces.begin(async (signal) => {
      await wait(secondsBetweenPieces, signal)
      playPiece(nextPiece())
    })
  }
  audio.addEventListener('ended', finishPiece)
  audio.addEventListener('error', finishPiece)
  audio.addEventListener('timeupdate', () => {
    if (audio.duration && !audio.paused) percent.value = Number(((100 * audio.currentTime) / audio.duration).toFixed(2))
  })

  /** Plays the selection in turn, or with `single` 1 its only piece in a loop. */
  function start(single: 0 | 1) {
    common.audiosingle = single
    if (!selected.value.length) return notifyWarning('请选择音乐！')
    if (single && selected.value.length > 1) return notifyWarning('只能选择一个音乐！')
    playPiece(selected.value[currentIndex()] ?? selected.value[0])
  }

  function stop() {
    continues = false
    pauseBetweenPieces.stop()
    audio.pause()
  }
  onScopeDispose(stop)

  function resume() {
    continues = true
    if (audio.error) finishPiece()
    else play()
  }

  return proxyRefs({
    selected,
    hasPiece,
    voicespeed,
    volumebg: computed({ get: () => common.volumebg, set: (volume) => (common.volumebg = volume) }),
    /** The progress in percent. Setting it stops the music at that position. */
    currentTime: computed({
      get: () => percent.value,
      set(position) {
        stop()
        percent.value = position
        if (Number.isFinite(audio.duration)) audio.currentTime = (audio.duration * position) / 100
      },
    }),
    start,
    stop,
    resume,
    playTrial: (file: string) => play(file),
    /** Unlike `stop`, this lets the music go on after the next trial. */
    pause: () => audio.pause(),
  })
}
export type MusicPlayer = ReturnType<typeof useMusicPlayer>
