import { penTypes } from '../ink/strokes'

export const defaultTemplateColour = 'rgba(0,0,0,0.1)'

/** Returns the first settings of the writing dialog. */
export const writeSettings = () => ({
  pentype: penTypes.touch,
  /** radii of the pen and the eraser, in pixels */
  lineWidth: 10,
  lineWidthe: 20,
  lineColor: 'rgba(0, 0, 0, 1)',
  /** the colour of the template under the pad */
  bgColor1: defaultTemplateColour,
  /** the colour of the mask, '' for none */
  bgColor2: '',
  /** opacities of the model's grid and of the pad's */
  opacity1: 1,
  opacity2: 1,
  /** the size of the pad, in cells */
  scalew: 3,
  showBishun: true,
  showModel: true,
  showTxt: true,
})
export type WriteSettings = ReturnType<typeof writeSettings>
