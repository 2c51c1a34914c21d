import { type ElementList, elementLists, type Item } from '../../records/item'
import { type FileLesson, type FileItem, isOnServer, itemFiles, lessonFiles } from '../../records/lessonFile'
import type { Lesson } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import { common } from '../core/common'

/** Returns the server's URL for a file that the lesson file only names. */
const serverUrlOf = (name = '') => (isOnServer(name) ? `${common.serverUrl}/Pictures/${encodeURIComponent(name)}` : '')

/** Returns the URLs of a record's files. A sound that is not embedded stays silent, so that playing never waits for the network. */
function mediaUrls(record: object, files: Record<string, string>) {
  const fields = record as Record<string, string>
  return Object.fromEntries(
    Object.entries(files).map(([name, content]) => [
      name,
      fields[content] || (name.startsWith('Au') ? '' : serverUrlOf(fields[name])),
    ]),
  )
}

/** Returns the fields of a slot's sound in a voice version, or else in the default voice, whose sound isn't the version's to lose. */
function soundFields(item: FileItem, slot: '' | '0', version: number) {
  const variants = version ? item.audios.filter(({ Lessonaudioid }) => Lessonaudioid === version) : []
  const variant = variants.find(({ Alterid }) => Alterid === item[`Auid${slot}`])
  const own = item[`Aufilecontent${slot}`]
  const [file, text, written] = variant?.Aufilecontent
    ? [variant.Aufilecontent, variant.Written && variant.Txt, variant.Written]
    : [own, item[`Autxt${slot}`], item[`Auwritten${slot}`] || (version ? own : '')]
  return { [`Aufilename${slot}`]: file, [`Autxt${slot}`]: text, [`Auwritten${slot}`]: written }
}

/** A filled slot holds a picture or a video, whatever kind the lesson file claims. */
const kindOf = (file: string, type: number) =>
  !file ? mediaKinds.none : type === mediaKinds.video ? mediaKinds.video : mediaKinds.picture

/** Returns a page, question, element or answer in the format of the server's replies. */
export function itemForReply(item: FileItem, version = 0): Omit<FileItem, 'itemvs'> {
  const sounds = { ...soundFields(item, '', version), ...soundFields(item, '0', version) }
  const reply = { ...item, ...mediaUrls(item, itemFiles), ...sounds }
  // Other programs may write pictures without previews.
  for (const slot of ['', '1'] as const)
    if (reply[`Pictype${slot}`] !== mediaKinds.video) reply[`Picfilename${slot}_0`] ||= reply[`Picfilename${slot}`]
  for (const slot of ['', '_0', '1', '1_0'] as const)
    reply[`Pictype${slot}`] = kindOf(reply[`Picfilename${slot}`], reply[`Pictype${slot}`])
  return reply
}

function pageForReply(page: FileItem, version: number): Item {
  const reply: Item = itemForReply(page, version)
  for (const list of Object.values(elementLists)) reply[list] = []
  for (const element of page.itemvs) {
    // An element of an unknown use stays in the file but is not shown.
    const list = elementLists[element.Static] as ElementList | undefined
    if (list) reply[list]!.push(itemForReply(element, version))
  }
  return reply
}

/** Returns a copy of a lesson in the format of the server's replies, with the sounds of the given voice version. */
export const lessonForReply = (lesson: FileLesson, version = 0): Lesson => ({
  ...lesson,
  ...mediaUrls(lesson, lessonFiles),
  itemvs: lesson.itemvs.map((page) => pageForReply(page, version)),
})
