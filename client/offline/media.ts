import type { FileItem } from '../../records/lessonFile'
import { audio } from '../../records/media'
import { pictureSlot } from '../../records/slots'
import { common } from '../core/common'
import { extensionOf } from '../core/files/content'
import { allParts, newID, refuse } from './lessons'
import type { Sheet } from './sheets'

/** What lesson files call a file that was made on a device. */
const nameFor = (extension: string) => `temp.${extension}`

export function putPicture(part: FileItem, slot: '' | '1', { file, small, ...sheet }: Sheet) {
  Object.assign(part, {
    [`Pictype${slot}`]: sheet.type,
    [`Picfilename${slot}`]: nameFor(sheet.extension),
    [`Picfilecontent${slot}`]: URL.createObjectURL(file),
    [`Pictype${slot}_0`]: 1,
    [`Picfilename${slot}_0`]: nameFor('jpg'),
    [`Picfilecontent${slot}_0`]: URL.createObjectURL(small),
    [`Picwidth${slot}`]: sheet.width,
    [`Picheight${slot}`]: sheet.height,
    [`Piclinkid${slot}`]: 0,
  })
}

export const clearPicture = (part: FileItem, slot: '' | '1') =>
  Object.assign(part, pictureSlot(slot), { [`Picfilecontent${slot}`]: '', [`Picfilecontent${slot}_0`]: '' })

/** The part that a slot belongs to, by the ID that the slot holds. */
function slotOf<Slot extends string>(name: 'Picid' | 'Auid', slots: readonly Slot[], id: number): [FileItem, Slot] {
  for (const part of allParts())
    for (const slot of slots) if ((part as Record<string, unknown>)[name + slot] === Number(id)) return [part, slot]
  return refuse('记录不存在！')
}
export const pictureSlotOf = (id: number) => slotOf('Picid', ['', '1'], id)
export const soundSlotOf = (id: number) => slotOf('Auid', ['', '0'], id)

/** Gives a slot a sound, in a voice version of its own or in the default voice (0). Answers where it can be heard. */
export function putSound(slotID: number, file: File, Lessonaudioid = 0): string {
  const [part, slot] = soundSlotOf(slotID)
  const sound = { Aufilecontent: URL.createObjectURL(file), Filename: nameFor(extensionOf(file.name).slice(1)) }
  const variant = part.audios.find((one) => one.Alterid === slotID && one.Lessonaudioid === Lessonaudioid)
  if (!Lessonaudioid)
    Object.assign(part, { [`Aufilecontent${slot}`]: sound.Aufilecontent, [`Aufilename${slot}`]: sound.Filename })
  else if (variant) Object.assign(variant, sound)
  else part.audios.push({ ...audio, ...sound, ID: newID(), Cid: common.userID, Seq: 10, Alterid: slotID, Lessonaudioid })
  return sound.Aufilecontent
}

/** In a voice version of its own a slot falls back to the default voice. */
export function clearSound(slotID: number, version = 0) {
  const [part, slot] = soundSlotOf(slotID)
  if (version) part.audios = part.audios.filter((one) => one.Alterid !== slotID || one.Lessonaudioid !== version)
  else Object.assign(part, { [`Aufilecontent${slot}`]: '', [`Aufilename${slot}`]: '' })
}
