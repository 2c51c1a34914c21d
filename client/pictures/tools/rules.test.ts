/*
 * Runs the ratio arithmetic and the dialog checks against one stored video of 1000 by 500 pixels,
 * 50 frames and 5.5 seconds. Each row changes a few fields of a form that otherwise passes, so the
 * first failure can only come from that change.
 */
import { expect, test } from 'vitest'
import { mediaKinds, picinfo } from '../../../records/media'
import { compressionChecks, firstFailure, ratioFor, scaledSize, videoChecks } from './rules'

const stored = { ...picinfo, Type: mediaKinds.video, Width: 1000, Height: 500, Size: 200, Frames: 50, Videolength: 5.5 }

// Ratios snap to tenths: 640 / 1000 = 0.64 becomes 0.6, and 3 / 1000 rounds to 0 but is raised to
// 0.1. Of two wanted sides the smaller ratio wins, except that a width above the stored one gives
// 1 at once.
test.each([
  [{ Width: 640 }, 600],
  [{ Height: 260 }, 500],
  [{ Height: 501 }, 1000],
  [{ Width: 3 }, 100],
  [{ Width: 800, Height: 200 }, 400],
  [{ Width: 1280, Height: 200 }, 1000],
])('wanting %o gives a width of %i in the stored proportions', (wanted, Width) => {
  expect(scaledSize(stored, ratioFor(stored, wanted))).toEqual({ Width, Height: Width / 2 })
})

test.each([
  [{ Size: 0, Frames: 0 }, false, undefined],
  [{ Target: 1, Pictureformat: '' }, false, '请选择目标图片格式！'],
  [{ Target: 1, Frames: 51 }, false, '截取帧不能大于原视频帧数！'],
  [{ Target: 1, Size: 201 }, true, '目标大小不能大于原始大小！'],
])('a compression with %o', (change, toSize, message) => {
  const form = { ...stored, Target: 0, Pictureformat: 'jpg', Videoformat: 'mp4', ...change }
  expect(firstFailure(compressionChecks(form, stored, toSize))?.[1]).toBe(message)
})

// The end may pass the video's length by up to one second: 6 passes against 5.5 + 1, 7 doesn't.
test.each([
  ['cut', { from: 5 }, undefined],
  ['cut', { x: 1 }, '裁剪尺寸不能超出视频尺寸！'],
  ['resize', { width: 2000 }, undefined],
  ['overlay', { from: 3, to: 3 }, '目标结束时间不能小于目标开始时间，且时长不能小于 1 秒！'],
  ['sound', { width: 0, to: 7 }, '结束时间不能大于视频长度！'],
  ['insert', { from: 3, to: 3 }, undefined],
] as const)('the video command %s with %o', (command, change, message) => {
  const selection = { x: 0, y: 0, width: 1000, height: 500, from: 0, to: 6, ...change }
  expect(firstFailure(videoChecks(selection, stored)[command])?.[1]).toBe(message)
})
