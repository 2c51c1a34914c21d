import { nextTick } from 'vue'

const visible = (within: ParentNode, selector: string) =>
  [...within.querySelectorAll<HTMLElement>(selector)].filter((element) => element.getClientRects().length)

/** Returns the field if it is on show, after opening the folded section that holds it. */
async function unfold(form: ParentNode, selector: string) {
  for (const fold of visible(form, 'details:not([open])') as HTMLDetailsElement[]) {
    if (visible(form, selector).length) break
    fold.open = true
    // The browser's own event, on which the content is rendered, comes only after the next paint.
    fold.dispatchEvent(new Event('toggle'))
    await nextTick()
    fold.open = !!fold.querySelector(selector)
  }
  return visible(form, selector)[0]
}

/**
 * Makes a field of the topmost dialog, or else of the screen, visible. Tabs of a dialog render their fields when first shown,
 * so they are tried in turn.
 */
async function reveal(field: string) {
  const dialogs = visible(document, '.el-overlay:has(.app-dialog), .el-modal-dialog:has(.app-dialog)')
  const dialog = dialogs.toSorted((a, b) => Number(b.style.zIndex) - Number(a.style.zIndex))[0]
  const form = dialog ?? document
  const tabs = dialog ? visible(dialog, '[role=tab]') : []
  const activeTab = tabs.find((tab) => tab.ariaSelected === 'true')
  for (const tab of [undefined, ...tabs]) {
    tab?.click()
    await nextTick()
    const found = await unfold(form, `[data-field="${field}"]`)
    if (found) return found
  }
  activeTab?.click()
}

let unmark: (() => void) | undefined
/** Removes the mark from the field that was refused last. */
export const clearInvalid = () => unmark?.()

function mark(field: HTMLElement, message: string) {
  const control = field.querySelector<HTMLElement>('input, textarea, select, button') ?? field
  field.dataset.error = message
  control.ariaInvalid = 'true'
  control.focus()
  field.scrollIntoView({ block: 'nearest' })
  field.addEventListener('input', clearInvalid, { once: true })
  unmark = () => {
    delete field.dataset.error
    control.ariaInvalid = null
    field.removeEventListener('input', clearInvalid)
  }
}

/**
 * Opens the field's tab, marks the field with the message until it is changed, and focuses it. Without such a field nothing
 * happens. `FormFields` names its fields itself; any other control is named by the attribute `data-field`.
 */
export function markField(field: string, message: string) {
  clearInvalid()
  void reveal(field).then((found) => found && mark(found, message))
}
