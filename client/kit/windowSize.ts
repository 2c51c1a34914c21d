import { reactive } from 'vue'

/** The window in CSS pixels, as it is now. `phone`: too narrow for two things side by side. */
export const windowSize = reactive({ width: 0, height: 0, phone: false })

function measure() {
  const { clientWidth, clientHeight } = document.documentElement
  Object.assign(windowSize, { width: clientWidth, height: clientHeight, phone: clientWidth <= 640 })
}
measure()
window.addEventListener('resize', measure)
