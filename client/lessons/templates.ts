import { ref } from 'vue'
import { isDone, toBody } from '../../records/record'
import type { Template } from '../../records/template'
import { getTemplateList, updateTemplate } from '../core/api/template'
import { common } from '../core/common'

type Styles = Omit<Template, 'ID' | 'Cid' | 'Title' | 'Type'>
export type StyleField = keyof Styles

/** Copies what a template holds of the named fields; the form keeps the rest as it is. */
export function applyTemplate(form: object, template: Template, fields: readonly StyleField[]) {
  const held = fields.filter((field) => template[field] !== null)
  Object.assign(form, Object.fromEntries(held.map((field) => [field, template[field]])))
}

/** The user's own templates of one kind, see `templateKinds`. */
export function useTemplates(type: number) {
  const templates = ref<Template[]>([])
  const load = async () => (templates.value = await getTemplateList({ cid: common.userID, type }))

  /** Saves fields of a form under a name, over the template that has it already. */
  async function save(title: string, form: object, fields: readonly StyleField[]) {
    const styles = toBody(form as Styles, fields)
    const reply = await updateTemplate({ ...styles, cid: common.userID, title, type })
    if (isDone(reply)) await load()
    return reply
  }

  void load()
  return { templates, load, save }
}
