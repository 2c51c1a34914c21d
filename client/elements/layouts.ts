import { shallowReactive } from 'vue'
import { type ElementLayout, withEffect } from '../../records/boxes'
import type { Item0 } from '../../records/item0'
import { fieldsOf, toBody } from '../../records/record'

/**
 * What has been moved, resized or turned since it was stored: the changed fields by element ID. The loaded lesson keeps what
 * is stored, so dropping these entries restores it.
 */
export const layouts = shallowReactive(new Map<number, Partial<ElementLayout>>())

/** Returns an element as it is drawn, with its unsaved layout. */
export function withLayout<E extends Pick<Item0, 'ID'>>(element: E): E {
  const layout = layouts.get(element.ID)
  return layout ? { ...element, ...layout } : element
}

export const changeLayout = (element: Item0, fields: Partial<ElementLayout>) =>
  void layouts.set(element.ID, { ...layouts.get(element.ID), ...withEffect(withLayout(element), fields) })

/** Returns unsaved layouts in the form in which they are sent. */
export const layoutRows = (unsaved: ReadonlyMap<number, Partial<ElementLayout>>) =>
  [...unsaved].flatMap(([id, layout]) => (fieldsOf(layout).length ? { ...toBody(layout, fieldsOf(layout)), id } : []))

/** Takes over what is stored now. A layout that has changed since it was sent stays unsaved. */
export function keepLayouts(elements: readonly Item0[], stored: ReadonlyMap<number, Partial<ElementLayout>>) {
  for (const element of elements) Object.assign(element, stored.get(element.ID))
  for (const [id, layout] of stored) if (layouts.get(id) === layout) layouts.delete(id)
}
