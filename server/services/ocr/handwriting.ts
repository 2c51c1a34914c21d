import sharp, { type Sharp } from 'sharp'
import { unreadableCharacters } from '../../../records/handwriting'
import { refuse } from '../../http/endpoint'
import { type Blob, boxOf, takeBlobs } from './blobs'
import { legibleSigns } from './legibleSigns'
import { canRead, logLikelihood } from './likelihood'
import { alphabet, bestReading, lineHeight, type LineScores, readLine } from './models'
import { penStrokes, strokesSvg } from './penStrokes'
import { readPrint } from './print'
import { findRows } from './rows'
import { showsStrokesOf } from './shape'

/** The Han characters of GB 2312. Without this limit a child's 天 may be read as some rare character that resembles it. */
const commonHan = new Set(
  new TextDecoder('gbk').decode(
    Uint8Array.from(Array.from({ length: 72 * 94 }, (_, index) => [0xb0 + Math.floor(index / 94), 0xa1 + (index % 94)]).flat()),
  ),
)
/** A pad holds fewer strokes than these. What is more is noise, and would take minutes. */
const maxBlobs = 1000
/** The usual width of a letter or a digit, as a share of a Han character's. */
const latinWidth = 0.6
const hasHan = (text: string) => /\p{sc=Han}/u.test(text)

/**
 * Returns by how much, in logarithms of probabilities, another text may be likelier than the one that was asked if that still
 * counts as written. Each character of a clumsy hand adds some doubt, and the model takes a traditional one for its simplified form.
 */
function tolerance(text: string) {
  if (!hasHan(text)) return text.length > 1 ? 5.5 : 4.5
  return Array.from(text).reduce((sum, character) => sum + (hasHan(character) && !commonHan.has(character) ? 2 : 0.4), 1.5)
}

/** Lays the rows of a page side by side in one line with a margin. `characters` is how many there are. */
function joinRows(rows: Blob[][], page: Uint8Array, pageWidth: number, characters: number) {
  const boxes = rows.map(boxOf)
  const length = boxes.reduce((sum, { left, right }) => sum + right - left, 0)
  // Characters such as 一 have no height of their own.
  const rowHeight = Math.max((0.8 * length) / characters, ...boxes.map(({ top, bottom }) => bottom - top))
  const gap = Math.round(0.2 * rowHeight)
  const [width, height] = [length + gap * (rows.length + 1), Math.round(1.3 * rowHeight)]
  const line = Buffer.alloc(width * height, 255)
  let start = gap
  for (const [row, { left, top, right, bottom }] of boxes.entries()) {
    const above = Math.round((height - bottom + top) / 2)
    for (const index of rows[row]!.flatMap(({ pixels }) => pixels)) {
      const [x, y] = [(index % pageWidth) - left + start, Math.floor(index / pageWidth) - top + above]
      line[y * width + x] = page[index]!
    }
    start += right - left + gap
  }
  return sharp(line, { raw: { width, height, channels: 1 } })
}

/** A line as the model gets it, and the known characters at its ends. */
interface Framed {
  picture: Sharp
  ends: readonly [string, string]
}

/** The model also reads text on its side, and takes a lone 三 for 川. A known character at each end shows which way is up. */
const guides = ['写', '的'] as const
const guideWidth = 42
const guidePictures = guides.map((character) =>
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${guideWidth}" height="${lineHeight}" viewBox="-20 -95 1064 1216">
    <rect x="-99" y="-199" width="1400" height="1500" fill="#fff"/>${strokesSvg(penStrokes(character))}</svg>`),
)
/** Letters are read best alone, in a line that is filled up to this width with grey. */
const letterLineWidth = 320

async function frame(line: Sharp, isHan: boolean): Promise<Framed> {
  const { data, info } = await line.resize({ height: lineHeight }).png().toBuffer({ resolveWithObject: true })
  if (!isHan) {
    const right = Math.max(0, letterLineWidth - info.width)
    return { picture: sharp(data).extend({ right, background: '#808080' }), ends: ['', ''] }
  }
  const width = info.width + 2 * guideWidth + 4
  const picture = sharp({ create: { width, height: lineHeight, channels: 3, background: '#fff' } }).composite([
    { input: guidePictures[0]!, left: 2, top: 0 },
    { input: data, left: guideWidth + 2, top: 0 },
    { input: guidePictures[1]!, left: guideWidth + 2 + info.width, top: 0 },
  ])
  return { picture, ends: guides }
}

/** Returns the likeliest text between the ends. There is ink, so a character that the model doubts is likelier than none. */
function readingOf(scores: LineScores, allowed: boolean[], [first, last]: Framed['ends']) {
  const indices = bestReading(scores, allowed)
  const text = indices.map((index) => alphabet[index]).join('')
  const reading = text.replace(new RegExp(`^${first}|${last}$`, 'g'), '')
  if (reading) return reading
  /** the columns of the scores that belong to an end */
  const skipped = first ? 6 : 0
  const highest = allowed.map((isAllowed, index) =>
    isAllowed && index ? Math.max(...scores.slice(skipped, scores.length - skipped).map((column) => column[index]!)) : 0,
  )
  return alphabet[highest.indexOf(highest.reduce((a, b) => Math.max(a, b)))]!
}

/**
 * Returns the lines written on a pen pad, given the opacity of its pixels. If they show the text that was `expected`, they are that
 * text as it is spelled there. A text that the model doesn't know is judged by its strokes: it is right, or nobody can say.
 */
export async function readHandwriting(opacity: Buffer, width: number, height: number, expected: string): Promise<string[]> {
  const strongest = opacity.reduce((max, value) => Math.max(max, value), 0)
  if (!strongest) return []
  const page = opacity.map((value) => 255 - (255 * value) / strongest)
  // Without an expected text the print reader tells how much there is. It overlooks a lone 一.
  const guess = expected ? [expected] : await readPrint(sharp(page, { raw: { width, height, channels: 1 } }))
  if (guess.length > 1) return guess
  const signs = legibleSigns(guess.join('') || '一')
  // The threshold follows the strongest ink, because the pen's colour may be translucent.
  const blobs = takeBlobs(Float32Array.from(opacity), width, strongest / 6)
  const ink = blobs.toSorted((a, b) => b.pixels.length - a.pixels.length).slice(0, maxBlobs)
  const textWidth = signs.reduce((sum, sign) => sum + (hasHan(sign) ? 1 : latinWidth), 0)
  const rows = findRows(ink, textWidth)
  // An o would be taken for 口.
  const isHan = hasHan(signs.join(''))
  const line = joinRows(rows, page, width, signs.length)
  const { picture, ends } = await frame(line.clone(), isHan)
  const scores = await readLine(await picture.png().toBuffer())
  if (!canRead(expected)) {
    const reading = readingOf(scores, alphabet.map(hasHan), ends)
    return (await showsStrokesOf(expected, line, reading)) ? [expected] : refuse(unreadableCharacters)
  }
  const allowed = alphabet.map(
    (character) =>
      ends.join(expected).includes(character) ||
      (hasHan(character) ? isHan && commonHan.has(character) : /[0-9A-Za-zü，。！？+=]/.test(character)),
  )
  const reading = readingOf(scores, allowed, ends)
  const shortfall = logLikelihood(scores, ends.join(reading)) - logLikelihood(scores, ends.join(expected))
  return [expected && shortfall < tolerance(expected) ? expected : reading]
}
