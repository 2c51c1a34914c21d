import { computed, reactive, ref } from 'vue'
import type { Stepresult } from '../../records/result'
import { roles } from '../../records/user'
import { insertResult } from '../core/api/lesson'
import { common } from '../core/common'
import { rootWindow } from '../core/rootWindow'
import { notifyError, notifyResult } from '../kit/messages'

/** Saves the results of a play, each time as a new record, and knows whether the last save holds all of them. */
export function createResultSaver(lessonid: number, results: readonly Stepresult[]) {
  const savedText = ref('[]')
  const isSaving = ref(false)
  const hasFailed = ref(false)
  const canSave = computed(() => common.role !== roles.guest && !rootWindow.isOffline)

  async function saverecord() {
    if (rootWindow.isOffline) return notifyError('离线文件无法保存学习成绩，请登录系统后学习在线课程！')
    if (isSaving.value) return
    const result = JSON.stringify(results)
    let isSaved = false
    isSaving.value = true
    try {
      const reply = await insertResult({ userid: common.userID, lessonid, result })
      isSaved = notifyResult(reply, '成绩保存')
    } finally {
      if (isSaved) savedText.value = result
      hasFailed.value = !isSaved
      isSaving.value = false
    }
  }

  const isUnsaved = computed(() => canSave.value && (hasFailed.value || JSON.stringify(results) !== savedText.value))
  return reactive({ canSave, isUnsaved, isSaving, hasFailed, saverecord })
}
