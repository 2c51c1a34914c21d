import { reactive } from 'vue'

/**
 * The window in CSS pixels, as it is now. `phone`: too narrow for two things side by side. `narrow`, such as an upright tablet:
 * too narrow for a list beside its folders. Style sheets repeat both widths.
 */
export const windowSize = reactive({ width: 0, height: 0, phone: false, narrow: false })

function measure() {
  const { clientWidth, clientHeight } = document.documentElement
  Object.assign(windowSize, { width: clientWidth, height: clientHeight, phone: clientWidth <= 640, narrow: clientWidth <= 900 })
}
measure()
window.addEventListener('resize', measure)
