import type { Field, Option } from './fields'

/** Returns shorthands for the usual fields of a form: `const { slider, colour } = fieldBuilders<ItemForm>()`. */
export function fieldBuilders<F>() {
  type When = (form: F) => boolean
  type Name = Field<F>['field']

  const colour = (label: string, field: Name, when?: When): Field<F> => ({ label, field, as: 'colour', when })
  return {
    both:
      (...conditions: (When | boolean)[]): When =>
      (form) =>
        conditions.every((condition) => (typeof condition === 'boolean' ? condition : condition(form))),
    slider: (label: string, field: Name, min: number, max: number, step: number, when?: When): Field<F> => ({
      label,
      field,
      as: 'slider',
      min,
      max,
      step,
      when,
    }),
    colour,
    /** A colour that may be missing. */
    anyColour: (label: string, field: Name, when?: When): Field<F> => ({ ...colour(label, field, when), clearable: true }),
    choice: (label: string, field: Name, titles: Record<string, Option['value']>, when?: When): Field<F> => ({
      label,
      field,
      as: 'radio',
      options: Object.entries(titles).map(([Title, value]) => ({ Title, value })),
      when,
    }),
  }
}
