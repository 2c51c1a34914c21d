/*
 * Checks the geometry and colour arithmetic of the drawing tools against results worked out by
 * hand. Most functions are compared by what they return, but floodFill and changedrawwhat alter
 * the object they are given, so their tests look at that object afterwards.
 */
import { expect, test } from 'vitest'
import { floodFill, type Rgba, toColour, toRgba } from './floodFill'
import { holdCentre, snap, snapPoints } from './ruler'
import { guidePath, shapeFigure, type ShapeKind } from './shapes'
import { changedrawwhat, createTools, type ToolButton } from './tools'

// Outlines lie half the line width inside the drag: 50 by 30 becomes 46 by 26, starting at 102. A
// rectangle 3 high has no room for a line of 4 and is filled. A slanted line shifts sideways by 2,
// which for (-30, 40) is (1.6, 1.2).
test.each<[ShapeKind, number, number, object]>([
  ['rect', 50, 30, { line: 'M102,102 h46 v26 h-46 Z' }],
  ['rect', -50, 3, { fill: 'M50,100 h50 v3 h-50 Z' }],
  ['line', 50, 0, { line: 'M100,102 L150,102' }],
  ['line', -50, 0, { line: 'M100,98 L50,98' }],
  ['line', 0, 50, { line: 'M98,100 L98,150' }],
  ['line', -30, 40, { line: 'M101.6,101.2 L71.6,141.2' }],
  ['linec', 40, -40, { line: 'M100,98 L140,98' }],
  ['linec', 20, 60, { line: 'M102,100 L102,160' }],
  ['arrow1', 20, 60, { line: 'M100,100 L100,160' }],
  ['arrow2', -100, 0, { line: 'M100,100 L2,100', solid: 'M2,100 L22,108 M2,100 L22,92' }],
  ['arrow3', 100, 0, { line: 'M102,100 L200,100', solid: 'M102,100 L122,92 M102,100 L122,108' }],
])('%s, 4 pixels wide, dragged by %i and %i', (kind, dx, dy, figure) => {
  const path = [0, 1].map((end) => ({ x: 100 + end * dx, y: 100 + end * dy }))
  expect(shapeFigure(kind, path, 4)).toMatchObject(figure)
})

// Guides are centred on the origin. The arcs have half the shorter side as radius, 30, and end on
// the box's diagonal: 30/50 of (40, 30) is (24, 18).
test.each([
  ['left2', 'M-40,0 L-40,30'],
  ['lefttoparc', 'M-30,0 A30,30 0 0 1 -24,-18'],
  ['bottomrightarc', 'M0,30 A30,30 0 0 0 24,18'],
] as const)('the guide %s', (kind, path) => expect(guidePath(kind, { width: 80, height: 60 })).toBe(path))

// The box's centre is (200, 150), so a quarter turn takes the corner at (-100, -50) from it to
// (50, -100), which is (250, 50). The degree lies at 30° on a radius of 50 around (200, 200). The
// millimetres are three steps of 7 pixels from 200 and from 300.
test.each([
  ['a corner', { measuret: 0 }, 0, [107, 100], [100, 100]],
  ['nothing at exactly the distance', { measuret: 0 }, 0, [110, 100], [110, 100]],
  ['a turned corner', { measuret: 0 }, 90, [252, 52], [250, 50]],
  ['a degree', { measuret: 1 }, 0, [244, 176], [243.3, 175]],
  ['a millimetre from the middle', { measuret: 2 }, 0, [222, 99], [221, 100]],
  ['a millimetre from the bottom right', { measuret: 2, measured: 2 }, 0, [280, 99], [279, 100]],
])('a point snaps to %s', (_, scale, angle, [x, y], expected) => {
  const points = snapPoints({ left: 100, top: 100, width: 200, height: 100, angle }, { measured: 0, pixelsPerMm: 7, ...scale })
  expect(Object.values(snap({ x: x!, y: y! }, points, 10))).toEqual(expected)
})

test('the centre of the overlay box stays on the page', () => {
  // The centre (-50, 1000) is held at (0, 800), and half the box's size is then subtracted.
  const box = holdCentre({ left: -200, top: 900, width: 300, height: 200 }, { width: 1000, height: 800 })
  expect(box).toMatchObject({ left: -150, top: 700 })
})

// In the second case, 51 lies beside 50 and still stays out, because pixels are compared with the
// one clicked and not with their neighbours.
test.each([
  ['stops at a wall and does not cross it diagonally', 9, [0, 0, 99, 0, 99, 0], [9, 9, 99, 9, 99, 0]],
  ['joins a difference of 50, not of 51', 9, [0, 50, 51, 51, 51, 0], [9, 9, 51, 51, 51, 0]],
  ['goes round a corner', 200, [0, 99, 0, 0, 0, 0], [200, 99, 200, 200, 200, 200]],
  ['changes nothing on its own colour', 0, [0, 5, 0, 0, 0, 0], [0, 5, 0, 0, 0, 0]],
])('the flood fill %s', (_, red, before, after) => {
  // Only red varies, so the summed difference of the channels equals the difference in red.
  const data = Uint8ClampedArray.from(before.flatMap((value) => [value, 0, 0, 255]))
  floodFill({ data, width: 3, height: 2 }, 0, 0, [red, 0, 0, 255], 50)
  expect([...data].filter((_, i) => i % 4 === 0)).toEqual(after)
})

// Opacity is cut to a whole number, 0.3 × 255 = 76.5 to 76, and two decimals bring back 0.30.
test.each<[string, Rgba, string]>([
  ['#FF0000', [255, 0, 0, 255], 'rgba(255,0,0,1.00)'],
  ['#00FF0080', [0, 255, 0, 128], 'rgba(0,255,0,0.50)'],
  ['rgba(0, 0, 0, 0.3)', [0, 0, 0, 76], 'rgba(0,0,0,0.30)'],
])('the colour %s', (text, channels, picked) => expect([toRgba(text), toColour(channels)]).toEqual([channels, picked]))

test('the line and arrow buttons step through their kinds, and every tool leaves the eraser', () => {
  const tools = createTools({ pentype: 1 })
  const presses = 'line line line arrow arrow arrow arrow arrow arrow rubber rect shouxie'.split(' ') as ToolButton[]
  // All presses act on the same tools, so each state depends on those before it. The pen type
  // stays 1 until the eraser sets 2, and the next tool resets that to 0.
  const states = presses.map((button) => (changedrawwhat(tools, button), `${tools.drawwhat}:${tools.pentype}`))
  expect(states.join(' ')).toBe('line:1 linec:1 line:1 arrow0:1 arrow1:1 arrow2:1 arrow3:1 arrow4:1 arrow0:1 :2 rect:0 shouxie:0')
})
