// A scene file is a JSON list of scenes, with the medium of each slot embedded as in a lesson file.
import { cartoonSlots } from '../../records/cartoon'
import { describeMedium } from '../../records/jsonWithMedia'
import { mediaKinds } from '../../records/media'
import type { ServerContext } from '../db/context'
import { type Call, done, refuse } from '../http/endpoint'
import { idsOf } from '../http/values'
import { urlsToFilenames } from '../lessons/copies'
import { type Fields, listOf } from '../lessons/itemTree'
import { pictureFromFile } from '../lessons/lessonFile/read'
import { streamRecords } from '../lessons/lessonFile/write'
import type { StoredFile } from '../media/files'
import { storeFiles } from '../media/records'
import { unpack } from '../media/unpack'
import { newScene, sceneProperties, scenesForReply } from './records'

/** The content field for each file of a scene. Thumbnails are left out, because they are generated again. */
const sceneFiles = Object.fromEntries(cartoonSlots.map((slot) => [`Picfilename${slot}`, `Picfilecontent${slot}`]))

const isScene = (record: Fields) =>
  record.Title && typeof record.Title === 'string' && Object.values(sceneFiles).every((field) => field in record)

/** Streams scenes in the order of their IDs in the request. With `link` 1 linked pictures are embedded too. */
export function downloadScenes(context: ServerContext, { body, query }: Call<unknown, 'link'>) {
  const found = idsOf(body).flatMap((id) => context.tables.cartoons.get(id) ?? [])
  if (!found.length) refuse('找不到场景！')
  const scenes: Fields[] = scenesForReply(context, found)
  for (const scene of scenes) urlsToFilenames(scene, sceneFiles)
  return streamRecords(context, scenes, sceneFiles, query.link === '1')
}

/** Adds the scenes of a file as new scenes of the caller: all of them, or none. */
export async function uploadScenes(context: ServerContext, { user, files }: Call) {
  const { json, media } = await unpack(files[0]?.path ?? refuse('未获取到文件！'), '场景文件')
  const scenes = listOf(json)
  if (!scenes.length || !scenes.every(isScene)) refuse('这不是场景文件！')

  function insertScenes(storedFiles: StoredFile[]) {
    const stored = new Map(media.map(({ placeholder }, i) => [placeholder, storedFiles[i]!]))
    for (const scene of scenes) {
      const slots = cartoonSlots.map((slot) => pictureFromFile(context, scene, slot, stored))
      newScene(context, user, context.tables.cartoons.fields(scene, sceneProperties), Object.assign({}, scene, ...slots))
    }
  }
  const paths = media.map(({ path }) => path)
  await storeFiles(context, paths, [mediaKinds.picture, mediaKinds.video], insertScenes, media.map(describeMedium))
  return done(`新增了${scenes.length}个场景。`)
}
