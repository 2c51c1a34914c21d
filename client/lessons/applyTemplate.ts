import type { Template } from '../../records/template'

export type Styles = Omit<Template, 'ID' | 'Cid' | 'Title' | 'Type'>
export type StyleField = keyof Styles

/** Copies what a template holds of the named fields; the form keeps the rest as it is. */
export function applyTemplate(form: object, template: Template, fields: readonly StyleField[]) {
  const held = fields.filter((field) => template[field] !== null)
  Object.assign(form, Object.fromEntries(held.map((field) => [field, template[field]])))
}
