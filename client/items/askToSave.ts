import { ask, type Decision } from '../kit/messages'
import type { Question } from '../kit/question'

/** Asks whether a dialog's changes are to be saved before it goes on to another record. Without any the answer is 'no'. */
export const askToSave = async (question: Question): Promise<Decision> =>
  question.isEdited?.() ? ask('修改还没有保存，要先保存吗？', { yes: '保存', no: '不保存' }) : 'no'
