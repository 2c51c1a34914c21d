import { computed, proxyRefs, reactive, ref, shallowRef } from 'vue'
import { isDone } from '../../records/record'
import { audioset, type Voice } from '../../records/speech'
import { getAudioset, updateAudioset } from '../core/api/au'
import { deleteLessonvoiceid, getLessonvoiceids } from '../core/api/lesson'
import { getVoiceList } from '../core/api/sys'
import { common } from '../core/common'
import { notifyError, notifyResult } from '../kit/messages'
import { settingsBody, applyVoice, toForm, voiceFields } from './voices'

/** The user's speech synthesis settings, and the voices that a lesson already uses. */
export function useVoice() {
  const form = reactive({ ...audioset })
  const voices = shallowRef<Voice[]>([])
  /** IDs of the voices that the lesson uses. */
  const voiceids = ref<number[]>([])
  const hasFailed = ref(false)
  let lid = 0
  let savedSnapshot = ''

  const voice = computed(() => voices.value.find(({ Vstring }) => Vstring === form.voicetype))
  /** Without a voice and without saved settings, nothing says which family's fields apply. */
  const fields = computed(() => (hasFailed.value && !voice.value ? [] : voiceFields(voice.value)))
  const isUsed = (id?: number) => voiceids.value.includes(id!)

  /** Pass 0 as `lesson` for a lesson that is not on the server. */
  async function load(lesson = 0) {
    lid = lesson
    hasFailed.value = false
    const [, settings, used] = await Promise.all([
      getVoiceList().then((found) => (voices.value = found)),
      getAudioset(common.userID),
      lesson ? getLessonvoiceids(lesson) : '',
    ]).catch((error) => {
      hasFailed.value = true
      throw error
    })
    Object.assign(form, toForm(settings))
    voiceids.value = used.split(',').map(Number)
    savedSnapshot = snapshot()
  }

  /** Returns the settings as a synthesis request carries them. */
  const body = () => settingsBody(form, voice.value)

  /** What other voices are set to is no change of what is heard. */
  const snapshot = () => JSON.stringify({ ...body(), scales: undefined })

  /** Settings that never loaded count as unchanged. */
  const isChanged = () => savedSnapshot !== '' && snapshot() !== savedSnapshot

  /** `txt` is the text to try the voice with, which is kept with the settings. */
  async function save(extra: { txt?: string } = {}): Promise<boolean> {
    // The form's first values must not replace settings that were never read.
    if (!savedSnapshot) await load(lid).catch(console.error)
    if (!savedSnapshot) {
      notifyError('没有读到声音设置，请连接服务器后再试！')
      return false
    }
    const reply = await updateAudioset({ ...body(), ...extra, lid, voiceid: voice.value?.ID }, form.ID)
    if (!isDone(reply)) return notifyResult(reply, '更新')
    savedSnapshot = snapshot()
    if (voice.value && lid && !isUsed(voice.value.ID)) voiceids.value.push(voice.value.ID)
    return true
  }

  /** Removes the chosen voice from those that the lesson uses. */
  async function forget() {
    const { ID } = voice.value!
    const reply = await deleteLessonvoiceid(lid, ID)
    if (isDone(reply)) voiceids.value = voiceids.value.filter((id) => id !== ID)
    else notifyResult(reply, '清除')
  }

  const choose = () => voice.value && applyVoice(form, voice.value)

  return proxyRefs({ form, voices, voice, fields, isUsed, load, body, isChanged, save, forget, choose })
}
export type VoiceSettings = ReturnType<typeof useVoice>
