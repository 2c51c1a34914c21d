import type { AlipayShop } from '../../records/pay'

export interface AlipayForm {
  action: string
  fields: [name: string, value: string][]
}

/** Returns the target and the fields of the first form in an HTML text. The text is parsed inertly: nothing in it runs or loads. */
export function parseForm(html: string): AlipayForm | undefined {
  const parsed = new DOMParser().parseFromString(html, 'text/html')
  const form = parsed.querySelector('form')
  if (!form) return undefined
  // A form's fields hide its properties of the same name, so its methods are taken from the prototype.
  const inputs = [...parsed.querySelectorAll('input')].filter((input) => input.form === form && input.name)
  return {
    action: Element.prototype.getAttribute.call(form, 'action') ?? '',
    fields: inputs.map(({ name, value }) => [name, value]),
  }
}

/** Returns whether a form goes to the shop's gateway and pays that shop. Anybody can send a link with another form. */
export function paysShop({ action, fields }: AlipayForm, { gateway, appId }: AlipayShop): boolean {
  if (!action.startsWith(`${gateway}?`)) return false
  const payees = [...new URL(action).searchParams, ...fields].filter(([name]) => name === 'app_id')
  return payees.length > 0 && payees.every(([, value]) => value === appId)
}
