import { onMounted, onScopeDispose, type Ref, ref, shallowRef, watch } from 'vue'
import { notifyFailure } from '../kit/messages'
import { type Mark, paintScaled } from './paintMarks'
import type { Painting } from './Painting'
import { pixelRatio, type Size } from './pictures'
import type { Raster } from './Raster'

/** Making the mipmaps of a photograph takes longer than a frame, so the page first reacts to its user, in milliseconds. */
const mipmapDelay = 200

/** Shows a bitmap on a canvas, and over it the marks that are still on their way into it. Where the picture covers only a part of the surface, `pictureSize` gives its size. */
export function useBitmapView(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  bitmap: Raster,
  size: () => Size,
  pictureSize: () => Size | undefined,
) {
  const picture = shallowRef<Size & { draw: Awaited<ReturnType<Painting['painter']>> }>()
  const pending = new Set<Mark>()
  /** A canvas takes its memory only once there is something to show. */
  const isUsed = ref(false)
  let hasMipmaps = false

  function paint(mark: Mark) {
    if (!isUsed.value) repaint()
    if (canvas.value) paintScaled(canvas.value.getContext('2d')!, size(), mark)
  }

  /** Makes the canvas empty, and as large as it is on screen. */
  function clear() {
    const { width, height } = size()
    const ratio = pixelRatio(size())
    const pixels = { width: Math.floor(width * ratio), height: Math.floor(height * ratio) }
    isUsed.value = true
    // New memory is slow to touch, so the canvas keeps its own.
    if (canvas.value!.width !== pixels.width || canvas.value!.height !== pixels.height) Object.assign(canvas.value!, pixels)
    paint((context) => context.clearRect(0, 0, width, height))
  }

  function repaint() {
    if (!canvas.value) return
    clear()
    const shown = picture.value
    // Thin lines break up when a picture is shrunk to less than half without mipmaps. A photograph is shown before it has them.
    const needsMipmaps = !!shown && shown.width > 2 * canvas.value.width
    if (needsMipmaps && !hasMipmaps)
      setTimeout(() => {
        hasMipmaps = true
        invalidate()
      }, mipmapDelay)
    if (shown)
      paint((context) => {
        context.imageSmoothingQuality = needsMipmaps && hasMipmaps ? 'medium' : 'low'
        shown.draw(context, pictureSize() ?? bitmap.sizeOn(size(), shown))
      })
    pending.forEach(paint)
  }

  let frame = 0
  /** Repaints once before the next frame, so that the new picture and the removal of its marks are seen together. */
  function invalidate() {
    cancelAnimationFrame(frame)
    if (isUsed.value || picture.value) frame = requestAnimationFrame(repaint)
  }
  onScopeDispose(() => cancelAnimationFrame(frame))

  async function load() {
    const loaded = await bitmap.picture()
    return loaded && { width: loaded.width, height: loaded.height, draw: await loaded.painter() }
  }
  watch(
    () => bitmap.version,
    async (version) => {
      const loaded = await load().catch(notifyFailure('笔迹图片加载失败！'))
      if (version !== bitmap.version) return
      // Taking the memory and painting on it within one frame would hold the page up.
      if (loaded && canvas.value && !isUsed.value) clear()
      picture.value = loaded
      invalidate()
    },
    { immediate: true },
  )
  watch(() => [size(), pictureSize()].map((each) => [each?.width, each?.height]).join(), invalidate)

  /** Shows a mark from the next painting on, until the function that it returns is called. */
  function add(mark: Mark) {
    pending.add(mark)
    return () => {
      pending.delete(mark)
      invalidate()
    }
  }
  onMounted(() => {
    if (!bitmap.merging.size) return
    clear()
    for (const [mark, done] of bitmap.merging) {
      const hide = add((context) => {
        context.scale(size().width, size().width)
        mark(context)
      })
      done.then(hide, hide)
    }
    invalidate()
  })

  return {
    isUsed,
    paint,
    invalidate,
    /** Shows a mark at once. Returns the function that takes it away. */
    show(mark: Mark) {
      paint(mark)
      return add(mark)
    },
  }
}
export type BitmapView = ReturnType<typeof useBitmapView>
