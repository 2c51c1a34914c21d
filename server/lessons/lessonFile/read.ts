import { mediaKinds } from '../../records/media'
import { lessonTypes } from '../../../records/lesson'
import type { Audio } from '../../../records/media'
import type { ServerContext } from '../../db/context'
import { refuse } from '../../http/endpoint'
import type { StoredFile } from '../../media/files'
import { deleteUnusedFiles, storeFiles } from '../../media/records'
import { storeSubtitles } from '../../media/subtitles'
import { pictureFields } from '../../media/slots'
import type { ItemTree, LessonTree } from '../copies'
import { type Fields, listOf } from '../itemTree'
import { unpack } from './unpack'

/** The media of a file once they are stored, by the texts that stand for them in its records. */
type Stored = ReadonlyMap<unknown, Partial<StoredFile>>

/**
 * Reads a file of lessons, or of pages or elements, and has records made of what it holds: all of them or none. Nothing
 * in a file is trusted: its media are what their content says and get new names, and its IDs only tell its records apart.
 */
export async function readFile<T>(
  context: ServerContext,
  path: string,
  use: (records: Fields[], stored: Stored) => T,
): Promise<T> {
  const stored = new Map<unknown, Partial<StoredFile>>()
  try {
    const { records, media } = await unpack(path)
    const found = listOf(records)
    if (!found.length || found.some((record) => typeof record.Title !== 'string')) refuse('这不是课件文件！')
    for (const { name, field, path } of media)
      if (field === 'Vtfilecontent') stored.set(name, { Filename: await storeSubtitles(context, path) })
    // Small forms are made anew, and sound effects belong to the system.
    const files = media.filter(({ field }) => /^(Pic|Au)filecontent[01]?$/.test(field))
    const paths = files.map((file) => file.path)
    return await storeFiles(context, paths, [mediaKinds.picture, mediaKinds.video, mediaKinds.sound], (taken) => {
      for (const [i, { name }] of files.entries()) stored.set(name, taken[i]!)
      return use(found, stored)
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
 * What a picture slot shows: the file that came for it, or the picture that it refers to, if the file knows its name. An
 * empty one has none: it may get its picture later, and from somebody else.
 */
function pictureFrom({ tables }: ServerContext, record: Fields, slot: string, stored: Stored): Fields {
  const file = stored.get(record[`Picfilecontent${slot}`])
  const link = file ? 0 : Number(record[`Piclinkid${slot}`])
  const name = record[`Picfilename${slot}`]
  const known = link && name && tables.pictures.get(link)?.Filename === name
  return {
    [`Piclinkid${slot}`]: known ? link : 0,
    ...Object.fromEntries(
      Object.entries(pictureFields(slot)).map(([field, shown]) => [shown, file?.[field as keyof StoredFile]]),
    ),
  }
}

/** A page, question, element or answer. Only the first two have parts of their own. */
export const partFrom = (context: ServerContext, part: Fields, stored: Stored, children = listOf(part.itemvs)): ItemTree =>
  Object.assign(part, pictureFrom(context, part, '', stored), pictureFrom(context, part, '1', stored), {
    ID: Number(part.ID),
    Aufilename: stored.get(part.Aufilecontent)?.Filename,
    Aufilename0: stored.get(part.Aufilecontent0)?.Filename,
    Vtfilename: stored.get(part.Vtfilecontent)?.Filename,
    audios: listOf<Audio & Fields>(part.audios).map((variant) => ({
      ...variant,
      Filename: stored.get(variant.Aufilecontent)?.Filename ?? '',
    })),
    itemvs: children.map((child) => partFrom(context, child, stored, [])),
  })

/** One after the other, as they are made: a lesson has thousands. */
function* partsFrom(context: ServerContext, parts: unknown, stored: Stored) {
  for (const part of listOf(parts)) yield partFrom(context, part, stored)
}

export function lessonFrom(context: ServerContext, lesson: Fields, stored: Stored): LessonTree {
  const { pictures, cartoons } = context.tables
  if (!Object.values(lessonTypes).includes(lesson.Type as number)) refuse('这不是课件文件！')
  // Sound effects are the system's: a lesson only says which.
  const effect = (id: unknown) => (pictures.get(Number(id))?.Sysid ? id : 0)
  return {
    ...lesson,
    ...pictureFrom(context, lesson, '0', stored),
    ...pictureFrom(context, lesson, '1', stored),
    Auidc: effect(lesson.Auidc),
    Auidf: effect(lesson.Auidf),
    Auidp: effect(lesson.Auidp),
    itemvs: partsFrom(context, lesson.itemvs, stored),
    lessonaudios: listOf(lesson.lessonaudios),
    lessonsteps: listOf(lesson.lessonsteps),
    selectcartoons: listOf<{ Cartoonid: number }>(lesson.selectcartoons).filter(({ Cartoonid }) =>
      cartoons.get(Number(Cartoonid)),
    ),
    results: listOf(lesson.results),
  }
}
