import { withChildren } from '../../../records/copies'
import { describeMedium } from '../../../records/jsonWithMedia'
import { lessonTypes } from '../../../records/lesson'
import { isOneOf } from '../../../records/record'
import { restoreTypes, SharedPictures } from '../../../records/lessonFile'
import { type Audio, mediaKinds } from '../../../records/media'
import type { ServerContext } from '../../db/context'
import { refuse } from '../../http/endpoint'
import { text } from '../../http/values'
import { storeFile, type StoredFile } from '../../media/files'
import { refuseNamed, withStoredFiles } from '../../media/records'
import { storeSubtitles } from '../../media/subtitles'
import { unpack } from '../../media/unpack'
import { pictureFields } from '../../media/slots'
import { holdingFiles, type ItemTree, type LessonTree } from '../copies'
import { type Fields, listOf } from '../itemTree'
import { soundEffects, systemSound } from '../soundEffects'

/** The stored media of a lesson file, by the placeholders that `unpack` left in its records. */
type StoredMedia = ReadonlyMap<unknown, Partial<StoredFile>>

/**
 * Reads a file of lessons or items, stores its media, and passes its records to `save`. Nothing in the file is trusted: media are checked by content and get new names, and its IDs serve only to tell its records apart.
 */
export async function readLessonFile<T>(
  context: ServerContext,
  path: string,
  kind: 'lesson' | 'item',
  save: (records: Fields[], stored: StoredMedia) => Promise<T>,
): Promise<T> {
  const stored = new Map<unknown, Partial<StoredFile>>()
  try {
    const { json, media } = await unpack(path, '课件文件')
    const records = restoreTypes(json, kind, refuse)
    if (!records.length || records.some((record) => typeof record.Title !== 'string')) refuse('这不是课件文件！')
    for (const medium of media.filter(({ field }) => field === 'Vtfilecontent')) {
      const Filename = await storeSubtitles(context, medium.path).catch((error) => refuseNamed(describeMedium(medium), error))
      stored.set(medium.placeholder, { Filename })
    }
    for (const record of records) {
      const pictures = new SharedPictures()
      for (const one of [...withChildren(listOf<Fields & { itemvs?: Fields[] }>(record.itemvs)), record]) pictures.add(one)
      pictures.fill()
    }
    const files = media.filter(({ field }) => /^(Picfilecontent[01]?|Aufilecontent[0cfp]?)$/.test(field))
    const paths = files.map((file) => file.path)
    const saveRecords = async (storedFiles: StoredFile[]) => {
      for (const [i, medium] of files.entries()) {
        stored.set(medium.placeholder, storedFiles[i]!)
        if (medium.field.startsWith('Au') && storedFiles[i]!.Type === mediaKinds.picture)
          refuse(`${describeMedium(medium)}：上传文件格式错误！`)
      }
      // A film's thumbnail may have been chosen. That of a picture is made again, as it shows the same.
      const thumbnails = media.filter(({ field }) => /^Picfilecontent[01]?_0$/.test(field))
      for (const { field, records: around, path, placeholder } of thumbnails) {
        const film = stored.get(around.at(-1)![field.slice(0, -'_0'.length)])
        if (film?.Type !== mediaKinds.video) continue
        const thumbnail = await storeFile(context, path, [mediaKinds.picture, mediaKinds.video]).catch(() => undefined)
        if (thumbnail) stored.set(placeholder, thumbnail)
      }
      return save(records, stored)
    }
    const kinds = [mediaKinds.picture, mediaKinds.video, mediaKinds.sound]
    return await withStoredFiles(context, paths, kinds, saveRecords, files.map(describeMedium))
  } finally {
    context.store.releaseFiles([...stored.values()].flatMap(({ Filename = '', Filename_0 = '' }) => [Filename, Filename_0]))
  }
}

/**
 * Returns the file fields of a picture slot: of its embedded file, or for a reference of the file that it names, which may lie on
 * this server. Whoever knows a name could download that file too.
 */
export function pictureFromFile({ tables }: ServerContext, record: Fields, slot: string, stored: StoredMedia): Fields {
  const Filename = record[`Piclinkid${slot}`] ? text(record[`Picfilename${slot}`]) : ''
  const inStore = () => tables.pictures.where({ Filename, Type: [mediaKinds.picture, mediaKinds.video] })[0]
  const embedded = stored.get(record[`Picfilecontent${slot}`]) ?? (Filename ? inStore() : undefined)
  const thumbnail = stored.get(record[`Picfilecontent${slot}_0`])
  const file = thumbnail ? { ...embedded, Type_0: thumbnail.Type, Filename_0: thumbnail.Filename } : embedded
  return Object.fromEntries(
    Object.entries(pictureFields(slot)).map(([field, slotField]) => [slotField, file?.[field as keyof StoredFile]]),
  )
}

/** Turns an item of a file into an item tree. Only pages and questions have children; deeper levels are dropped. */
const itemTreeFromFile = (context: ServerContext, item: Fields, stored: StoredMedia, children = listOf(item.itemvs)): ItemTree =>
  Object.assign(item, pictureFromFile(context, item, '', stored), pictureFromFile(context, item, '1', stored), {
    ID: Number(item.ID),
    Aufilename: stored.get(item.Aufilecontent)?.Filename,
    Aufilename0: stored.get(item.Aufilecontent0)?.Filename,
    Vtfilename: stored.get(item.Vtfilecontent)?.Filename,
    audios: listOf<Audio & Fields>(item.audios).map((variant) => ({
      ...variant,
      Filename: stored.get(variant.Aufilecontent)?.Filename ?? '',
    })),
    itemvs: children.map((child) => itemTreeFromFile(context, child, stored, [])),
  })

/** Converts the items one at a time as they are inserted, because a lesson may have thousands. */
export function* itemTreesFromFile(context: ServerContext, items: unknown, stored: StoredMedia) {
  for (const item of listOf(items)) yield* holdingFiles(context, [itemTreeFromFile(context, item, stored)])
}

/** Returns the file name of a sound effect: the system's if the file was made from that sound, else the embedded one's. */
function soundEffectFromFile(context: ServerContext, lesson: Fields, effect: string, stored: StoredMedia) {
  const name = lesson[`Aufilename${effect}`]
  const isSystemSound = name && systemSound(context, lesson[`Auid${effect}`])?.Filename === name
  return isSystemSound ? name : stored.get(lesson[`Aufilecontent${effect}`])?.Filename
}

/** Turns a lesson of a file into what `insertLessonTree` inserts. */
export function lessonFromFile(context: ServerContext, lesson: Fields, stored: StoredMedia): LessonTree {
  if (!isOneOf(Object.values(lessonTypes), lesson.Type)) refuse('这不是课件文件！')
  return {
    ...lesson,
    ...pictureFromFile(context, lesson, '0', stored),
    ...pictureFromFile(context, lesson, '1', stored),
    ...Object.fromEntries(
      soundEffects.map((effect) => [`Aufilename${effect}`, soundEffectFromFile(context, lesson, effect, stored)]),
    ),
    itemvs: itemTreesFromFile(context, lesson.itemvs, stored),
    lessonaudios: listOf(lesson.lessonaudios),
    lessonsteps: listOf(lesson.lessonsteps),
    selectcartoons: listOf(lesson.selectcartoons),
    results: listOf(lesson.results),
  }
}
