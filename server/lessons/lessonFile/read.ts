import { lessonTypes } from '../../../records/lesson'
import { type Audio, mediaKinds } from '../../../records/media'
import type { ServerContext } from '../../db/context'
import { refuse } from '../../http/endpoint'
import type { StoredFile } from '../../media/files'
import { deleteUnusedFiles, storeFiles } from '../../media/records'
import { storeSubtitles } from '../../media/subtitles'
import { pictureFields } from '../../media/slots'
import type { ItemTree, LessonTree } from '../copies'
import { type Fields, listOf } from '../itemTree'
import { unpack } from './unpack'

/** The stored media of a lesson file, by the placeholders that `unpack` left in its records. */
type StoredMedia = ReadonlyMap<unknown, Partial<StoredFile>>

/**
 * Reads a file of lessons or items, stores its media, and passes its records to `save` in one transaction. Nothing in the
 * file is trusted: media are checked by content and get new names, and its IDs serve only to tell its records apart.
 */
export async function readLessonFile<T>(
  context: ServerContext,
  path: string,
  save: (records: Fields[], stored: StoredMedia) => T,
): Promise<T> {
  const stored = new Map<unknown, Partial<StoredFile>>()
  try {
    const { json, media } = await unpack(path)
    const records = listOf(json)
    if (!records.length || records.some((record) => typeof record.Title !== 'string')) refuse('这不是课件文件！')
    for (const { placeholder, field, path } of media)
      if (field === 'Vtfilecontent') stored.set(placeholder, { Filename: await storeSubtitles(context, path) })
    // Thumbnails are skipped because they are generated again, sound effects because they belong to the system.
    const files = media.filter(({ field }) => /^(Pic|Au)filecontent[01]?$/.test(field))
    const paths = files.map((file) => file.path)
    return await storeFiles(context, paths, [mediaKinds.picture, mediaKinds.video, mediaKinds.sound], (storedFiles) => {
      for (const [i, { placeholder }] of files.entries()) stored.set(placeholder, storedFiles[i]!)
      return save(records, stored)
    })
  } catch (error) {
    const { name, code } = error as { name: string; code?: string }
    if (name === 'SyntaxError' || code?.startsWith('Z_')) refuse('课件文件已损坏，无法读取！')
    throw error
  } finally {
    const names = [...stored.values()].map(({ Filename = '' }) => Filename)
    deleteUnusedFiles(context, names)
  }
}

/**
 * Returns the fields of a picture slot: its embedded file, or else its link. A link is accepted only if the record also has
 * the linked picture's file name. An empty name doesn't count, because another user may fill that slot later.
 */
function pictureFromFile({ tables }: ServerContext, record: Fields, slot: string, stored: StoredMedia): Fields {
  const file = stored.get(record[`Picfilecontent${slot}`])
  const link = file ? 0 : Number(record[`Piclinkid${slot}`])
  const name = record[`Picfilename${slot}`]
  const isValidLink = link && name && tables.pictures.get(link)?.Filename === name
  return {
    [`Piclinkid${slot}`]: isValidLink ? link : 0,
    ...Object.fromEntries(
      Object.entries(pictureFields(slot)).map(([field, slotField]) => [slotField, file?.[field as keyof StoredFile]]),
    ),
  }
}

/** Turns an item of a file into an item tree. Only pages and questions have children; deeper levels are dropped. */
export const itemTreeFromFile = (
  context: ServerContext,
  item: Fields,
  stored: StoredMedia,
  children = listOf(item.itemvs),
): ItemTree =>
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
function* itemTreesFromFile(context: ServerContext, items: unknown, stored: StoredMedia) {
  for (const item of listOf(items)) yield itemTreeFromFile(context, item, stored)
}

/** Turns a lesson of a file into what `insertLessonTree` inserts. */
export function lessonFromFile(context: ServerContext, lesson: Fields, stored: StoredMedia): LessonTree {
  const { pictures, cartoons } = context.tables
  if (!Object.values(lessonTypes).includes(lesson.Type as number)) refuse('这不是课件文件！')
  // A lesson may only name system media as its sound effects.
  const systemSound = (id: unknown) => (pictures.get(Number(id))?.Sysid ? id : 0)
  return {
    ...lesson,
    ...pictureFromFile(context, lesson, '0', stored),
    ...pictureFromFile(context, lesson, '1', stored),
    Auidc: systemSound(lesson.Auidc),
    Auidf: systemSound(lesson.Auidf),
    Auidp: systemSound(lesson.Auidp),
    itemvs: itemTreesFromFile(context, lesson.itemvs, stored),
    lessonaudios: listOf(lesson.lessonaudios),
    lessonsteps: listOf(lesson.lessonsteps),
    selectcartoons: listOf<{ Cartoonid: number }>(lesson.selectcartoons).filter(({ Cartoonid }) =>
      cartoons.get(Number(Cartoonid)),
    ),
    results: listOf(lesson.results),
  }
}
