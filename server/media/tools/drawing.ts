import sharp from 'sharp'
import { mediaKinds } from '../../../records/media'
import { maxDrawings, maxPromptLength } from '../../../records/mediaTools'
import { checkEditsMedia, mediumOrRefuse } from '../../access/media'
import type { ServerContext } from '../../db/context'
import { type Call, type Caller, done, type Endpoints, members, refuse } from '../../http/endpoint'
import { int, type Keys, number, text } from '../../http/values'
import { checkSetUp, editImage, generateImages } from '../../services/outside'
import { spendQuota } from '../../services/spendQuota'
import { mediaPath, type StoredFile } from '../files'
import { sharpLimits } from '../inspect'
import { setPictureFile, storeFiles } from '../records'
import { withSharpThread } from '../thumbnail'
import { destinationOf, insertPicture } from '../uploads'

type DrawCall = Call<Keys<'id' | 'treeid' | 'userid' | 'title' | 'resolution' | 'change_degree' | 'text' | 'num'>>

/** Services limit the size of a reference picture. */
const referenceBox = { width: 1024, height: 1024, fit: 'inside', withoutEnlargement: true } as const

/** A service returns PNGs, in which a photo takes several times the bytes. Only what is transparent has to stay one. */
async function toJpeg(drawing: Uint8Array) {
  const picture = sharp(drawing, sharpLimits)
  const isOpaque = await withSharpThread(() => picture.stats()).then(
    (stats) => stats.isOpaque,
    () => false,
  )
  return isOpaque ? withSharpThread(() => picture.jpeg({ quality: 85, mozjpeg: true }).toBuffer()) : drawing
}

/** The endpoint that has an outside service draw pictures from keywords. */
export function drawingEndpoints(context: ServerContext): Endpoints {
  /** Returns the user's reference picture as PNG. */
  function referenceOf(user: Caller) {
    const picture = context.tables.pictures.get(context.tables.users.get(user.ID)!.Aipicid)
    if (picture?.Type !== mediaKinds.picture) return refuse('请先上传参考图！')
    const reference = sharp(mediaPath(context.folder, picture.Filename), sharpLimits).autoOrient().resize(referenceBox)
    return withSharpThread(() => reference.ensureAlpha().png().toBuffer())
  }

  /** Checks the caller's right, and returns a function that supplies the record for a drawing. */
  function targetOf({ user, body }: DrawCall): () => number {
    if (number(body.id)) {
      const { ID, Filename } = mediumOrRefuse(context, 'picture', body.id)
      checkEditsMedia(context, 'picture', user, [ID])
      return () => {
        // While the service draws, the record may be deleted or get another picture.
        const current = mediumOrRefuse(context, 'picture', ID)
        return current.Filename === Filename ? ID : refuse('图片刚刚换过，没有用新画的替换它！')
      }
    }
    const destination = destinationOf(context, user, { tid: body.treeid, userid: body.userid })
    const record = { ...destination, ...context.tables.pictures.fields({ title: body.title }) }
    return () => insertPicture(context, user, record)
  }

  async function createPicture(call: DrawCall) {
    const { user, body } = call
    const target = targetOf(call)
    const usesReference = number(body.change_degree) > 0
    checkSetUp(context, usesReference ? 'imageEdit' : 'imageGeneration')
    const request = { prompt: text(body.text).trim(), size: text(body.resolution).trim(), n: number(body.id) ? 1 : int(body.num) }
    if (!request.prompt) refuse('请输入关键词！')
    if (request.prompt.length > maxPromptLength) refuse('关键词太多了，请去掉一些！')
    if (!/^\d{2,4}x\d{2,4}$/.test(request.size)) refuse('分辨率请写成 1024x768 的样子！')
    if (request.n < 1 || request.n > maxDrawings) refuse(`一次可以创建1到${maxDrawings}张图片！`)
    const reference = usesReference && (await referenceOf(user))

    function save(stored: StoredFile[]) {
      for (const file of stored) setPictureFile(context, [target()], file)
      return stored.length
    }
    const isPhoto = /\.(jpg|webp|avif)$/.test(context.tables.pictures.get(number(body.id))?.Filename ?? '')
    async function draw() {
      const drawings = await (reference ? editImage(context, reference, request) : generateImages(context, request))
      const files = isPhoto ? await Promise.all(drawings.map(toJpeg)) : drawings
      return storeFiles(context, files, [mediaKinds.picture], save)
    }
    await spendQuota(context, user, 'Aipic', request.n, draw, (count) => count)
    return done()
  }

  return { 'pic/createpicture': { roles: members, handler: createPicture } }
}
