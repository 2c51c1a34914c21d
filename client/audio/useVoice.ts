import { computed, proxyRefs, reactive, ref, shallowRef } from 'vue'
import { isDone } from '../../records/record'
import { audioset, type Voice } from '../../records/speech'
import { getAudioset, updateAudioset } from '../core/api/au'
import { deleteLessonvoiceid, getLessonvoiceids } from '../core/api/lesson'
import { getVoiceList } from '../core/api/sys'
import { common } from '../core/common'
import { notifyError } from '../kit/messages'
import { settingsBody, takeVoice, toForm, voiceFields } from './voices'

/** How the user has texts spoken, and which voices have spoken in a lesson. */
export function useVoice() {
  const form = reactive({ ...audioset })
  const voices = shallowRef<Voice[]>([])
  /** IDs of the voices that the lesson is spoken with */
  const voiceids = ref<number[]>([])
  let lid = 0
  let stored = ''

  const voice = computed(() => voices.value.find(({ Vstring }) => Vstring === form.voicetype))
  const fields = computed(() => voiceFields(voice.value))
  const isUsed = (id?: number) => voiceids.value.includes(id!)

  /** `lesson` 0 is one that the server doesn't know. */
  async function load(lesson = 0) {
    lid = lesson
    const [found, settings, used] = await Promise.all([
      getVoiceList(),
      getAudioset(common.userID),
      lesson ? getLessonvoiceids(lesson) : '',
    ])
    voices.value = found
    Object.assign(form, toForm(settings))
    voiceids.value = used.split(',').map(Number)
    stored = JSON.stringify(body())
  }

  /** Settings as they are sent along with a text. */
  const body = () => settingsBody(form, voice.value)

  /** What could not be read has not been changed. */
  const isChanged = () => stored !== '' && JSON.stringify(body()) !== stored

  async function save(): Promise<boolean> {
    const reply = await updateAudioset({ ...body(), lid, voiceid: voice.value?.ID }, form.ID)
    if (!isDone(reply)) {
      notifyError('更新失败！')
      return false
    }
    stored = JSON.stringify(body())
    if (voice.value && lid && !isUsed(voice.value.ID)) voiceids.value.push(voice.value.ID)
    return true
  }

  /** The lesson no longer counts as spoken with the chosen voice. */
  async function forget() {
    const { ID } = voice.value!
    if (isDone(await deleteLessonvoiceid(lid, ID))) voiceids.value = voiceids.value.filter((id) => id !== ID)
    else notifyError('清除失败！')
  }

  const choose = () => voice.value && takeVoice(form, voice.value)

  return proxyRefs({ form, voices, voice, fields, isUsed, load, body, isChanged, save, forget, choose })
}
export type VoiceSettings = ReturnType<typeof useVoice>
