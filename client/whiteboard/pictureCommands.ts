import { clamp } from '../../records/clamp'
import { saveFile } from '../core/files/saveFile'
import type { Drawing } from '../ink/drawing'
import { type FileOptions, inWorker, toFile, transformPicture } from '../ink/inWorker'
import { type Matrix, Painting } from '../ink/Painting'
import { type Drawable, loadPicture, type Size } from '../ink/pictures'
import { notifyError, notifyFailure, notifyInfo, notifySuccess, notifyWarning } from '../kit/messages'
import { captureScreen, printPicture } from './device'
import { atOrigin, firstSize, scaleBox, scaleSize } from './geometry'
import { type Sheet, versionOf } from './Sheet'

/** Returns a sheet as a file, with the version that it holds, or undefined after a failure, which is shown. */
export async function exportSheet(sheet: Sheet, options?: FileOptions) {
  const taken = await sheet.extend().then(sheet.take).catch(notifyFailure('背景图片加载失败！'))
  if (!taken) return undefined
  try {
    return { file: await toFile(taken.picture, options), version: taken.version }
  } catch (error) {
    return notifyFailure('图片没有存上，请再试一次！')(error)
  }
}

/**
 * Returns the commands on the picture as a whole. Each first merges the pad's strokes. `room` is the largest drawing area. A picture
 * that can't be saved, as `savable` says, is stored when it is downloaded.
 */
export function pictureCommands(sheet: Sheet, drawing: Drawing, room: () => Size, savable: () => boolean) {
  /** Returns the picture with all strokes. If there is none or it cannot be loaded, `failure` is shown. */
  async function merged(failure: string) {
    await drawing.merge()
    return (await sheet.picture().catch(() => undefined)) ?? notifyError(failure)
  }

  /** Returns the picture after all that was asked for so far, as `exportSheet` does. */
  async function exportAll(options?: FileOptions) {
    void drawing.pasteStamp()
    await drawing.settled()
    return exportSheet(sheet, options)
  }

  async function takePicture(picture: Drawable) {
    await drawing.merge()
    await sheet.replace(() => {
      sheet.version = versionOf(new Painting(picture, picture), firstSize(picture, room()))
      sheet.board.value = atOrigin(sheet.size)
    })
  }

  const transform = drawing.command(async (failure: string, plan: (picture: Size) => [Size, Matrix]) => {
    const picture = await merged(failure)
    if (!picture) return
    const turned = picture.transform(...plan(picture))
    // What was drawn on a sharp screen has more pixels than its size there, and is not enlarged.
    const density = clamp(picture.width / sheet.size.width, 1, sheet.density)
    const size = firstSize(scaleSize(turned, 1 / density), room())
    await sheet.replace(() => sheet.setPicture(versionOf(turned, size)))
  })
  const flipFailure = '图片加载失败，无法进行翻转！'

  return {
    /** Gives picture and board one size. The strokes stay where they are on the picture. */
    async resize(size: Size) {
      await drawing.merge()
      sheet.resize(size)
    },

    /** Makes the board as large as the room, and larger where the picture is. An empty sheet takes the size of the room. */
    async giveRoom(size: Size) {
      await drawing.merge()
      const { width, height } = sheet.size
      if (!sheet.version.load) sheet.resize(size)
      else sheet.board.value = atOrigin({ width: Math.max(size.width, width), height: Math.max(size.height, height) })
    },

    async fitBoardToPicture() {
      await drawing.merge()
      sheet.resize(sheet.size)
    },

    /** Makes picture and board the rectangle that holds both. A picture that cannot be loaded stays as it is. */
    async unite() {
      await drawing.merge()
      await sheet.extend().then(
        () => sheet.resize(sheet.size),
        () => undefined,
      )
    },

    async showNaturalSize() {
      const picture = await merged('没有背景图片！')
      if (picture) sheet.size = scaleSize(picture, 1)
    },

    rotateImage90: () =>
      transform('图片加载失败，无法进行旋转！', ({ width, height }) => [
        { width: height, height: width },
        [0, 1, -1, 0, height, 0],
      ]),
    flipUpsideDown: () => transform(flipFailure, (size) => [size, [1, 0, 0, -1, 0, size.height]]),
    flipSideways: () => transform(flipFailure, (size) => [size, [-1, 0, 0, 1, size.width, 0]]),

    /** Crops the picture to the board, at the picture's density. */
    cutPic: drawing.command(async () => {
      if (!(await merged('没有背景图片，无法剪切图片！'))) return
      const [picture, board] = [await sheet.read(), { ...sheet.board.value }]
      const { left, top, ...size } = scaleBox(board, picture.width / sheet.extent.width, picture.height / sheet.extent.height)
      const cut = await transformPicture(picture, size, [1, 0, 0, 1, -left, -top])
      await sheet.replace(() => {
        sheet.version = versionOf(new Painting(cut, cut), scaleSize(board, 1))
        sheet.board.value = atOrigin(board)
      })
    }),

    async autoRefineBoard(inwards: boolean) {
      await drawing.merge()
      const picture = await sheet.picture().catch(() => undefined)
      if (!picture) return notifyWarning('边界检测失败，请手动调整。图片加载失败')
      const found = await inWorker('refineBoard', picture, sheet.size, { ...sheet.board.value }, inwards)
      if (!found) return notifyInfo('未检测到明显边界，保持原位置。')
      sheet.board.value = found
      notifySuccess('已自动调整board位置到检测到的边界。')
    },

    /** Puts a picture in the place of the drawing. Returns whether it was readable. */
    async take(source: string | File) {
      const picture = await loadPicture(source).catch(() => notifyError('这张图片打不开，请换成JPG或PNG格式！'))
      if (picture) await takePicture(picture)
      return !!picture
    },

    async captureScreen() {
      const picture = await captureScreen()
      if (picture) await takePicture(picture)
    },

    async handlePrint() {
      const taken = await exportAll()
      if (taken) await printPicture(taken.file, sheet.size)
    },

    async handleDownload(trims: boolean) {
      const taken = await exportAll({ trims, isLossless: true })
      if (!taken) return
      try {
        await saveFile(taken.file, '图片.png', { fileType: '图片' })
        if (!savable()) sheet.setStored(taken.version)
      } catch (error) {
        console.error('保存图片失败:', error)
      }
    },
  }
}
export type PictureCommands = ReturnType<typeof pictureCommands>
