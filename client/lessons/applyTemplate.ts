import { pick } from '../../records/record'
import type { Template } from '../../records/template'

export type Styles = Omit<Template, 'ID' | 'Cid' | 'Title' | 'Type'>
export type StyleField = keyof Styles

/** Copies those of the named fields that the template holds into the form. */
export function applyTemplate(form: object, template: Template, fields: readonly StyleField[]) {
  const held = fields.filter((field) => template[field] !== null)
  Object.assign(form, pick(template, held))
}
