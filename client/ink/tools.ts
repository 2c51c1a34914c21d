import { type MaybeRef, reactive } from 'vue'
import { arrowKinds, lineTypes, type ShapeKind, shapeKinds } from './shapes'
import { penTypes } from './strokes'

/** The values of `drawwhat`: the pen, a shape, the flood fill, the eyedropper, or none. */
export type Tool = 'shouxie' | ShapeKind | 'fill' | 'xiguan' | ''
/** The buttons that choose a tool. 'line' and 'arrow' step through their kinds. */
export type ToolButton = 'rubber' | 'shouxie' | 'rect' | 'line' | 'arrow' | 'scrawl' | 'fill' | 'xiguan'

/** The values of `ruler`. Only the whiteboard turns it into a guide, which has no controls for moving it. */
export const rulerModes = { hidden: 0, shown: 1, guide: 2 }

const initialTools = () => ({
  drawwhat: 'shouxie' as Tool,
  /** see `penTypes` */
  pentype: penTypes.touch,
  /** the handwriting switch */
  padShown: true,
  lineColor: '#FF0000FF',
  lineWidth: 2,
  linetype: lineTypes.solid,
  erase0: false,
  /** the eraser's diameter, and its strength from 0 to 1 */
  lineWidthe: 10,
  eraseStrength: 1,
  /** tolerance of the flood fill */
  colordist: 50,
  ruler: rulerModes.hidden,
  overlayShown: false,
  /** the axes along which the overlay box is dragged */
  direction: 'both' as 'both' | 'x' | 'y',
  /** the colour that fills the overlay box, '' clears it */
  fillColor: '',
  // The text stamp, see `TextStyle`.
  Ffamily2: '缺省字体',
  Fsize2: 5,
  lineheightt: 1.2,
  Txtcolor: '#000000',
  Txtcolor0: '#FFFFFF',
})
export type Tools = ReturnType<typeof initialTools>

type MaybeRefs<T> = { [Field in keyof T]: MaybeRef<T[Field]> }

/** Returns the chosen tool and its settings, which the panels change and the surfaces read. */
export const createTools = (first: Partial<MaybeRefs<Tools>> = {}): Tools => reactive({ ...initialTools(), ...first })

export const isErasing = ({ pentype }: Tools) => pentype === penTypes.eraser
export const isShape = (tool: Tool): tool is ShapeKind => shapeKinds.includes(tool as ShapeKind)
/** Returns whether a shape, the flood fill or the eyedropper takes the pointer. */
export const usesPointerTool = ({ drawwhat }: Tools) => drawwhat !== '' && drawwhat !== 'shouxie'
export const isWriting = (tools: Tools) => tools.padShown && !isErasing(tools) && !usesPointerTool(tools)

export function changedrawwhat(tools: Tools, button: ToolButton) {
  if (button === 'rubber') return void Object.assign(tools, { drawwhat: '', pentype: penTypes.eraser })
  if (isErasing(tools) || button === 'shouxie') tools.pentype = penTypes.touch
  tools.padShown = button === 'shouxie'
  if (button === 'arrow') tools.drawwhat = arrowKinds[arrowKinds.indexOf(tools.drawwhat as never) + 1] ?? 'arrow0'
  else tools.drawwhat = button === 'line' && tools.drawwhat === 'line' ? 'linec' : button
}

export function leaveEraser(tools: Tools) {
  if (isErasing(tools)) changedrawwhat(tools, 'shouxie')
}

/** Returns from any tool to the pen. Unlike the pen's button, it keeps a tablet pen. */
export function resumePen(tools: Tools) {
  leaveEraser(tools)
  Object.assign(tools, { drawwhat: 'shouxie', padShown: true })
}

/** Applies the ruler's switch. Showing the ruler frees its movement and takes up the pen. */
export function setRuler(tools: Tools) {
  tools.overlayShown = tools.ruler !== rulerModes.hidden
  if (!tools.overlayShown) return
  tools.direction = 'both'
  changedrawwhat(tools, 'shouxie')
}

/**
 * Follows the host's tabs: the pen's, the ruler's, or another one, which hides the overlay box. The ruler's brings it out, and it
 * stays beside the pen until it is hidden there.
 */
export function enterPanel(tools: Tools, panel?: 'pen' | 'ruler') {
  if (panel === 'ruler') {
    leaveEraser(tools)
    Object.assign(tools, { drawwhat: '', padShown: false, ruler: rulerModes.shown })
  }
  if (panel === 'pen' && !isErasing(tools) && !usesPointerTool(tools)) resumePen(tools)
  tools.overlayShown = panel !== undefined && tools.ruler !== rulerModes.hidden
}
