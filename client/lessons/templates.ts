import { type Ref, ref } from 'vue'
import { isDone, toBody } from '../../records/record'
import type { Template } from '../../records/template'
import { getTemplateList, updateTemplate } from '../core/api/template'
import { common } from '../core/common'
import type { StyleField, Styles } from './applyTemplate'

/** The lists are shared by kind, so that a template saved on one tab can be chosen on all. */
const lists = new Map<number, Ref<Template[]>>()

/** Loads the user's own templates of one kind; see `templateKinds`. */
export function useTemplates(type: number) {
  const templates = lists.get(type) ?? ref<Template[]>([])
  lists.set(type, templates)
  const load = async () => (templates.value = await getTemplateList({ cid: common.userID, type }))

  /** Saves fields of a form as a template, replacing any that has the same title. */
  async function save(title: string, form: object, fields: readonly StyleField[]) {
    const styles = toBody(form as Styles, fields)
    const reply = await updateTemplate({ ...styles, cid: common.userID, title, type })
    if (isDone(reply)) await load()
    return reply
  }

  void load()
  return { templates, load, save }
}
