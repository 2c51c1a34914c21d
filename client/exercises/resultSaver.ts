import { computed, reactive, ref, shallowRef } from 'vue'
import type { Lesson } from '../../records/lesson'
import { askedQuestions, type Mistakes, type Stepresult } from '../../records/result'
import { roles } from '../../records/user'
import { insertResult } from '../core/api/lesson'
import { newKey } from '../core/api/writeKeys'
import { common } from '../core/common'
import { copyUnsaved } from '../core/unsaved'
import { sourceOnScreen } from '../core/lessonSource'
import { notifyError } from '../kit/messages'
import { notifyResultSaved } from '../play/savedMessage'

/** What a child records. It belongs to the results as soon as it ends. */
interface Recording {
  isUnderWay: boolean
  /** Pauses it, and resolves when the results hold it. */
  settle(): Promise<unknown>
}

/** Saves the results of a play, each time as a new record, and knows whether the last save holds all of them. */
export function createResultSaver({ ID: lessonid, itemvs = [] }: Lesson, results: readonly Stepresult[], mistakes: Mistakes) {
  const savedText = ref('[]')
  const saving = shallowRef<Promise<void>>()
  const hasFailed = ref(false)
  /** the key of the next save, until that is answered; it is copied with the results */
  const saveKey = ref(newKey())
  const recording = shallowRef<Recording>()
  const canSave = computed(() => common.role !== roles.guest && !sourceOnScreen().isFile)

  async function write() {
    await recording.value?.settle()
    const result = JSON.stringify(results)
    const shown = JSON.stringify(askedQuestions(itemvs, mistakes))
    let isSaved = false
    try {
      const work = { userid: common.userID, lessonid, result, shown, savekey: saveKey.value }
      isSaved = notifyResultSaved(await insertResult(work))
      saveKey.value = newKey()
    } finally {
      if (isSaved) savedText.value = result
      hasFailed.value = !isSaved
      saving.value = undefined
      void copyUnsaved()
    }
  }

  async function saverecord() {
    if (sourceOnScreen().isFile) return notifyError('离线文件无法保存学习成绩，请登录系统后学习在线课程！')
    return (saving.value ??= write())
  }

  const isUnsaved = computed(
    () => canSave.value && (recording.value?.isUnderWay || hasFailed.value || JSON.stringify(results) !== savedText.value),
  )
  const isSaving = computed(() => !!saving.value)
  /** Resolves when nothing is being recorded or saved any more. */
  async function settle() {
    await recording.value?.settle()
    await saving.value
  }
  return reactive({ canSave, isUnsaved, isSaving, hasFailed, saveKey, recording, settle, saverecord })
}
