import { elementLists, type Item } from '../../records/item'
import { type FileLesson, type FileItem, itemFiles, lessonFiles } from '../../records/lessonFile'
import type { Lesson } from '../../records/lesson'
import { common } from '../core/common'

/** Where a file lies that the lesson file only names. Names that begin so stand for content that was made on a device. */
const onServer = (name = '') =>
  name && !name.startsWith('temp') ? `${common.serverUrl}/Pictures/${encodeURIComponent(name)}` : ''

/** Files as screens load them. A sound that did not come along stays silent: nobody waits for the network while he listens. */
function located(record: object, files: Record<string, string>) {
  const of = record as Record<string, string>
  return Object.fromEntries(
    Object.entries(files).map(([name, content]) => [name, of[content] || (name.startsWith('Au') ? '' : onServer(of[name]))]),
  )
}

/** What a slot says in a voice version, or else in the default voice. */
function heard(part: FileItem, slot: '' | '0', version: number) {
  const variant = part.audios.find(({ Alterid, Lessonaudioid }) => Alterid === part[`Auid${slot}`] && Lessonaudioid === version)
  return variant?.Aufilecontent || part[`Aufilecontent${slot}`]
}

/** A slot shows a picture (1) or a video (2), whatever else a file says of it. */
const kindOf = (file: string, type: number) => (file ? (type === 2 ? 2 : 1) : 0)

/** A page, question, element or answer as the server shows it. */
export function showPart(part: FileItem, version = 0): Omit<FileItem, 'itemvs'> {
  const sounds = { Aufilename: heard(part, '', version), Aufilename0: heard(part, '0', version) }
  const shown = { ...part, ...located(part, itemFiles), ...sounds }
  for (const slot of ['', '_0', '1', '1_0'] as const)
    shown[`Pictype${slot}`] = kindOf(shown[`Picfilename${slot}`], shown[`Pictype${slot}`])
  return shown
}

function showPage(page: FileItem, version: number): Item {
  const shown: Item = showPart(page, version)
  for (const list of elementLists) shown[list] = []
  for (const element of page.itemvs) shown[elementLists[element.Static] ?? 'itemvs']!.push(showPart(element, version))
  return shown
}

/** A lesson as the server shows it, speaking in the voice version asked for. It is a copy: changes to it reach no file. */
export const showLesson = (lesson: FileLesson, version = 0): Lesson => ({
  ...lesson,
  ...located(lesson, lessonFiles),
  itemvs: lesson.itemvs.map((page) => showPage(page, version)),
})
