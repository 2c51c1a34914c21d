/** What the dialog's frame and margins take from the window, in pixels. */
const frame = { width: 84, phoneWidth: 36, height: 156 }
/** The panel beside the pad, with the gaps between the three columns. */
const panelWidth = 384
const speechHeight = 112
/** Above the pad, the models share their row with the commands. */
const cellAbovePad = 120
const minCell = 72

/**
 * Returns the pixels of the pad and of the model cells. Both shrink where the window is too small for them, since a finger
 * on the pad writes and cannot scroll. `sideBySide`: the models and the panel stand beside the pad.
 */
export function writeLayout(window: { width: number; height: number; phone: boolean }, unit: number, scalew: number) {
  const sideBySide = !window.phone && window.width > window.height
  const width = window.width - (window.phone ? frame.phoneWidth : frame.width) - (sideBySide ? panelWidth : 0)
  const height = window.height - frame.height
  const pad = Math.round(Math.min(unit * scalew, height, sideBySide ? width - minCell : width))
  const maxCell = sideBySide
    ? Math.max(minCell, Math.min(width - pad, (height - speechHeight) / 2))
    : Math.min(cellAbovePad, width / 3.2)
  const cell = Math.round(Math.min(unit, maxCell))
  return { sideBySide, pad, cell, dialogWidth: sideBySide ? pad + cell + panelWidth + 52 : window.width }
}
