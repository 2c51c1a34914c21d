import { shallowReactive, watch } from 'vue'
import { extensionOf } from '../core/files/content'
import type { Box } from '../kit/box'
import { notifyError, notifyFailure } from '../kit/messages'
import { type Drawable, loadPicture } from './pictures'
import { blurStamp, mirrorStamp, svgStamp, textSize, textStamp } from './stamps'
import type { Tools } from './tools'

export const noStampMessage = '请先上传嵌入图片文件！'
export const initialBox = (): Box => ({ left: 0, top: 0, width: 300, height: 200, angle: 0 })

/**
 * Returns the overlay box of one pane or board, with the stamp that it carries. It outlives the surface of a page, so
 * that the ruler stays where it lies. `scale` gives what a text is measured in.
 */
export function useOverlay(tools: Tools, scale: () => { density: number; paneWidth: number }) {
  const overlay = shallowReactive({
    box: initialBox(),
    stamp: undefined as Drawable | undefined,
    /** the piece of the picture that was cut or copied last, and where it lay */
    lifted: { stamp: undefined as Drawable | undefined, place: '' },
    /** The stamp's source, while it is a text or an SVG picture that follows the pen's style. */
    Txt: '',
    svg: '',
    setStamp,
    loadStamp,
    undoAddPic: () => setStamp(undefined),
    blurPic: () => changeStamp(blurStamp),
    mirror: (axis: number) => changeStamp((stamp) => mirrorStamp(stamp, axis)),
  })

  /** A stamp that is still being rendered is dropped when another has been asked for. */
  let latest: unknown
  async function show(rendering: Drawable | undefined | Promise<Drawable>) {
    latest = rendering
    try {
      const stamp = rendering instanceof Promise ? await rendering : rendering
      if (latest === rendering) overlay.stamp = stamp
    } catch (error) {
      // A damaged SVG source would fail again with every change of the pen.
      if (latest === rendering) overlay.svg = ''
      notifyFailure('嵌入图片加载失败！')(error)
    }
  }

  function setStamp(stamp: Drawable | undefined | Promise<Drawable>) {
    Object.assign(overlay, { Txt: '', svg: '' })
    return show(stamp)
  }

  /** Takes a picture file as the stamp. `recolours` lets an SVG file follow the pen's style. */
  async function loadStamp(file: File, recolours: boolean) {
    tools.overlayShown = true
    if (recolours && extensionOf(file.name) === '.svg') Object.assign(overlay, { Txt: '', svg: await file.text() })
    else await setStamp(loadPicture(file))
  }

  function changeStamp(change: (stamp: Drawable) => Drawable) {
    if (!overlay.stamp) return notifyError(noStampMessage)
    overlay.svg = ''
    void show(change(overlay.stamp))
  }

  /** Returns the text as a picture. The box grows with it, or the text would be cut off. */
  async function renderTxt(text: string) {
    const { density, paneWidth } = scale()
    const needed = await textSize(text, tools, paneWidth)
    const { width, height } = overlay.box
    if (overlay.Txt === text && (width < needed.width || height < needed.height))
      overlay.box = { ...overlay.box, width: Math.max(width, needed.width), height: Math.max(height, needed.height) }
    return textStamp(text, { ...tools }, overlay.box, Math.max(density, 1), paneWidth)
  }
  function updateTxt() {
    if (!overlay.Txt) return
    overlay.svg = ''
    void show(renderTxt(overlay.Txt))
  }
  watch(
    () => overlay.Txt,
    (text) => {
      if (!text) return void show(undefined)
      tools.overlayShown = true
      updateTxt()
    },
    { flush: 'sync' },
  )
  const textInputs = () => [
    tools.Ffamily2,
    tools.Fsize2,
    tools.lineheightt,
    tools.Txtcolor,
    tools.Txtcolor0,
    overlay.box.width,
    overlay.box.height,
  ]
  watch(() => textInputs().join(), updateTxt)
  watch(
    () => [overlay.svg, tools.lineColor, tools.lineWidth, tools.linetype],
    () => overlay.svg && show(svgStamp(overlay.svg, tools)),
  )
  return overlay
}
export type Overlay = ReturnType<typeof useOverlay>
