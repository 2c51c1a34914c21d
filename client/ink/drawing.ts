import { inTimeSlices } from '../core/timeSlices'
import type { Box } from '../kit/box'
import { notifyError, notifySuccess } from '../kit/messages'
import type { BitmapView } from './bitmapView'
import { toColour, toRgba } from './floodFill'
import { noStampMessage, type Overlay } from './overlay'
import { inBox, type Mark, paintFigure, paintScaled } from './paintMarks'
import { paintStroke } from './paintStrokes'
import type PenPad from './PenPad.vue'
import type { Size } from './pictures'
import type { Draw, Raster } from './Raster'
import { type GuideKind, guidePath } from './shapes'
import { copyStamp } from './stamps'
import { type Point, scaleStroke, type StrokeGroup } from './strokes'
import { isWriting, leaveEraser, type Tools } from './tools'

interface Dependencies {
  bitmap: Raster
  tools: Tools
  overlay: Overlay
  view: BitmapView
  pad(): InstanceType<typeof PenPad> | null
  /** the size on screen, and the pixels of a new bitmap for each of them */
  size(): Size
  density(): number
  /** where the pad lies, if it does not cover the surface */
  padArea(): Box | undefined
  onChange(): void
}

/** Returns the drawing of strokes that were written at `size`, at the resolution of the bitmap. */
const drawStrokes =
  (groups: StrokeGroup[], size: Size, pentype: number, area?: Box): Draw =>
  async (context) => {
    const [sx, sy] = [context.canvas.width / size.width, context.canvas.height / size.height]
    if (area) {
      context.translate(area.left * sx, area.top * sy)
      context.rect(0, 0, area.width * sx, area.height * sy)
      context.clip()
    }
    for await (const group of inTimeSlices(groups)) {
      paintStroke(context, ...scaleStroke(group, sx, sy, pentype))
      // A canvas defers its painting until it is read, and would then do it all in one long task.
      context.getImageData(0, 0, 1, 1)
    }
  }

/** Returns the commands that change one bitmap. Each goes through its queue, after the strokes that wait on the pad. */
export function createDrawing({ bitmap, tools, overlay, view, pad, padArea, size, density, onChange }: Dependencies) {
  /** The version before the last change, and the cached one. Each is undefined while there is none. */
  let undoPic1: unknown
  let undoPic: unknown
  /** What the last change has made. While it is unchanged, undo can leave it without loss. */
  let changed: unknown
  const blank = () => ({ width: size().width * density(), height: size().height * density() })
  const reportFailure = () => void notifyError('笔迹图片加载失败，无法保存修改！')

  /** Strokes stay on the pad until the bitmap shows them. */
  const merging = new Set<StrokeGroup>()
  const waitingStrokes = () => (pad()?.toData() ?? []).filter((group) => !merging.has(group))
  let strokePentype = tools.pentype

  /** Merges the pad's strokes, written at the size `writtenAt`, into the bitmap. If that fails they stay on the pad. */
  async function merge(writtenAt = size(), takesUnfinished = false) {
    const groups = waitingStrokes().filter((group) => takesUnfinished || !pad()!.isDrawing(group))
    if (!groups.length) return void (await bitmap.settled())
    for (const group of groups) merging.add(group)
    try {
      await bitmap.change(drawStrokes(groups, writtenAt, strokePentype, padArea()), blank())
      const merged = new Set(groups)
      pad()?.fromData(
        pad()!
          .toData()
          .filter((group) => !merged.has(group)),
      )
    } catch {
      if (!pad()) bitmap.unmerged.push(...groups)
      reportFailure()
    } finally {
      for (const group of groups) merging.delete(group)
    }
  }

  /** A command that has changed nothing, such as a second fill of the same area, leaves the way back as it was. */
  function keepForUndo(before: unknown) {
    if (before === bitmap.version) return
    undoPic1 = before
    changed = bitmap.version
  }

  /** Returns whether the bitmap has taken the change. */
  async function change(draw: Draw, setsUndo = true) {
    onChange()
    void merge()
    try {
      const before = await bitmap.change(draw, blank())
      if (setsUndo) keepForUndo(before)
      return true
    } catch {
      return reportFailure()
    }
  }

  /** Puts a mark into the bitmap. The screen shows it at once, unless the caller does that and passes `hide`. */
  async function burn(mark: Mark, { hide = view.show(mark), setsUndo = true } = {}) {
    const drawnAt = size()
    const isDone = await change((context) => paintScaled(context, drawnAt, mark), setsUndo)
    hide()
    return isDone
  }

  async function replace(version: () => unknown) {
    onChange()
    await merge()
    pad()?.clearSignature()
    keepForUndo(await bitmap.replace(version()))
  }

  function pixelAt({ x, y }: Point, { width, height }: Size) {
    return [Math.round((x * width) / size().width), Math.round((y * height) / size().height)] as const
  }

  /** Returns a copy of the bitmap with the pad's strokes, or undefined when it cannot be loaded. */
  function read() {
    void merge()
    return bitmap.read(blank()).catch(reportFailure)
  }

  /** Replaces the area of the overlay box by a colour, or clears it. */
  function fillBox(colour: string, box = overlay.box) {
    const area = [-box.width / 2, -box.height / 2, box.width, box.height] as const
    return burn(
      inBox(box, (context) => {
        context.clearRect(...area)
        context.fillStyle = colour || 'transparent'
        context.fillRect(...area)
      }),
    )
  }

  return {
    overlay,
    merge,
    burn,
    change,
    fillBox,
    hasStrokes: () => waitingStrokes().length > 0,
    /** Paints the pad's strokes on another canvas that stands for the surface, and leaves them on the pad. */
    copyStrokes: (context: OffscreenCanvasRenderingContext2D) =>
      drawStrokes(waitingStrokes(), size(), strokePentype, padArea())(context),
    dropStrokes: () => pad()?.clearSignature(),
    leaveEraser: () => leaveEraser(tools),
    forgetUndo: () => void (undoPic1 = undefined),
    /** Notes the pen that wrote last, since the eraser may be chosen by the time its strokes are merged. */
    notePen: () => void (strokePentype = tools.pentype),

    /** Makes the picture as it is now the one that undo returns to. */
    async setUndoPoint() {
      void merge()
      undoPic1 = await bitmap.settled()
    },

    /**
     * Takes back the last change of the bitmap, or with the pen the last stroke. Where the pen has written nothing since
     * that change, as after clearing, it takes back the change.
     */
    async undoshouxie() {
      onChange()
      const version = await bitmap.settled()
      const isUnchanged = undoPic1 !== undefined && version === changed
      if (isWriting(tools) && !(isUnchanged && pad()?.isEmpty())) pad()?.undoSignature()
      else if (undoPic1 === undefined) notifyError('没有可恢复的图片！')
      else await bitmap.replace(undoPic1)
    },

    handleReset: () => replace(() => bitmap.cleared()),

    /** Returns the cached version, for a host whose cache outlasts the surface. */
    async cache(): Promise<unknown> {
      void merge()
      undoPic = await bitmap.settled()
      notifySuccess('图片已缓存，需要的时候可恢复！')
      return undoPic
    },

    async restoreDrawpic(cached = undoPic) {
      if (cached === undefined) return notifyError('缓存中没有可恢复的图片！')
      await replace(() => cached)
      notifySuccess('已恢复缓存图片！')
    },

    async fillAt(point: Point) {
      const { lineColor, colordist } = tools
      if (!lineColor) return notifySuccess('请选择填充颜色！')
      let hide: (() => void) | undefined
      await change(async (context) => {
        const fill = bitmap.fill(...pixelAt(point, context.canvas), toRgba(lineColor), colordist)
        if ((await fill(context)) === false) return false
        // The result is shown before it is encoded, which takes longer than the fill.
        hide = view.show(view.pictureMark(await createImageBitmap(context.canvas)))
        return true
      })
      hide?.()
    },

    async pickColourAt(point: Point) {
      const context = await read()
      if (context) tools.lineColor = toColour(context.getImageData(...pixelAt(point, context.canvas), 1, 1).data)
    },

    drawBorder(kind: GuideKind) {
      const [figure, style] = [{ line: guidePath(kind, overlay.box) }, { ...tools }]
      return burn(inBox(overlay.box, (context) => paintFigure(context, figure, style, 2)))
    },

    /** Makes the area under the overlay box the stamp. */
    async copyImg(cuts: boolean) {
      const { box } = overlay
      const context = await read()
      if (!context) return
      await overlay.setStamp(copyStamp(context.canvas, size(), box))
      if (cuts) await fillBox('', box)
    },

    /** Pastes the stamp. It is dropped at once, so that a double click pastes it once, and comes back after a failure. */
    async doAddPic() {
      const { stamp, box } = overlay
      if (!stamp || !tools.overlayShown) return notifyError(noStampMessage)
      void overlay.undoAddPic()
      const paste = inBox(box, (context) => context.drawImage(stamp, -box.width / 2, -box.height / 2, box.width, box.height))
      if (!(await burn(paste))) await overlay.setStamp(stamp)
    },
  }
}
export type Drawing = ReturnType<typeof createDrawing>
