import { toRef } from 'vue'
import { Bitmap } from '../../ink/Bitmap'
import { redraw, type WrittenStroke } from '../../ink/drawing'
import { pageBitmaps } from './drawings'
import { notesOn, type Surface } from './progressCopy'
import { keepWriting, reading, writingOn } from './reading'

/** Returns the bitmap of what is drawn on a page. */
export function pageBitmap(page: number): Bitmap {
  const bitmaps = pageBitmaps()
  if (!bitmaps.has(page)) {
    const bitmap = new Bitmap(toRef(reading.handpic, page))
    bitmap.notes = notesOn({ page })
    bitmaps.set(page, bitmap)
  }
  return bitmaps.get(page)!
}

const bitmapOf = (surface: Surface) =>
  'page' in surface
    ? pageBitmap(surface.page)
    : new Bitmap({
        get value() {
          return writingOn({ ID: surface.handArea, Picfilename: surface.Picfilename })
        },
        set value(pic) {
          keepWriting(surface.handArea, pic)
        },
      })

/** Draws the strokes that an earlier page had noted since its last copy. */
export async function redrawNotes(notes: readonly (Surface & (WrittenStroke | { picture: string }))[]) {
  const placeOf = (surface: Surface) => ('page' in surface ? `page ${surface.page}` : `area ${surface.handArea}`)
  for (const place of new Set(notes.map(placeOf))) {
    const own = notes.filter((note) => placeOf(note) === place)
    const bitmap = bitmapOf(own[0]!)
    // All strokes that are still noted were not in the picture yet.
    const changed = own.findLast((note) => 'picture' in note)
    if (changed) await bitmap.replace(() => (bitmap.version = changed.picture))
    const strokes = own.filter((note) => 'stroke' in note)
    if (strokes.length) await redraw(bitmap, strokes)
  }
}
