import type { FileItem } from '../../records/lessonFile'
import { type Audio, audio, mediaKinds } from '../../records/media'
import { seqStep } from '../../records/order'
import { pictureSlot } from '../../records/slots'
import { common } from '../core/common'
import { copyFromDisk, extensionOf } from '../core/files/content'
import { createMediumUrl } from './objectUrls'
import { allItems, newID, refuse } from './store'
import type { PageImage } from './pageImage'

/** Returns the name that lesson files give to a file that is not on the server. */
const localFilename = (extension: string) => `temp.${extension}`

export function putPicture(item: FileItem, slot: '' | '1', { file, thumbnail, ...image }: PageImage) {
  Object.assign(item, {
    [`Pictype${slot}`]: image.type,
    [`Picfilename${slot}`]: localFilename(image.extension),
    [`Picfilecontent${slot}`]: createMediumUrl(file),
    [`Pictype${slot}_0`]: mediaKinds.picture,
    [`Picfilename${slot}_0`]: localFilename('jpg'),
    [`Picfilecontent${slot}_0`]: createMediumUrl(thumbnail),
    [`Picwidth${slot}`]: image.width,
    [`Picheight${slot}`]: image.height,
    [`Piclinkid${slot}`]: 0,
  })
}

export const clearPicture = (item: FileItem, slot: '' | '1') =>
  Object.assign(item, pictureSlot(slot), { [`Picfilecontent${slot}`]: '', [`Picfilecontent${slot}_0`]: '' })

/** Returns the item and the suffix of the slot that holds the given ID. */
function slotOf<Slot extends string>(name: 'Picid' | 'Auid', slots: readonly Slot[], id: number): [FileItem, Slot] {
  for (const item of allItems())
    for (const slot of slots) if ((item as Record<string, unknown>)[name + slot] === Number(id)) return [item, slot]
  return refuse('记录不存在！')
}
export const pictureSlotOf = (id: number) => slotOf('Picid', ['', '1'], id)
export const soundSlotOf = (id: number) => slotOf('Auid', ['', '0'], id)

/** Returns a slot's own sound in a voice version, or in the default voice (0), and what it was spoken for. */
export function soundIn(slotID: number, version = 0) {
  const [item, slot] = soundSlotOf(slotID)
  if (!version) return { file: item[`Aufilecontent${slot}`], written: item[`Auwritten${slot}`] }
  const variant = item.audios.find((one) => one.Alterid === slotID && one.Lessonaudioid === version)
  return { file: variant?.Aufilecontent ?? '', written: variant?.Written ?? '' }
}

/**
 * Puts a sound into a slot, for a voice version or for the default voice (0). Returns its URL. A synthesised one has the text
 * that it says, and what that was `Written` for.
 */
export async function putSound(
  slotID: number,
  file: File,
  Lessonaudioid = 0,
  { Txt, Written }: Partial<Pick<Audio, 'Txt' | 'Written'>> = {},
): Promise<string> {
  const content = await copyFromDisk(file)
  const [item, slot] = soundSlotOf(slotID)
  const Aufilecontent = createMediumUrl(content)
  const sound = {
    Aufilecontent,
    Filename: localFilename(extensionOf(file.name).slice(1)),
    Txt: Txt ?? '',
    Written: Written ?? '',
  }
  const variant = item.audios.find((one) => one.Alterid === slotID && one.Lessonaudioid === Lessonaudioid)
  if (!Lessonaudioid)
    Object.assign(item, {
      [`Aufilecontent${slot}`]: sound.Aufilecontent,
      [`Aufilename${slot}`]: sound.Filename,
      [`Auwritten${slot}`]: sound.Written,
      ...(Txt !== undefined && { [`Autxt${slot}`]: Txt }),
    })
  else if (variant) Object.assign(variant, sound)
  else item.audios.push({ ...audio, ...sound, ID: newID(), Cid: common.userID, Seq: seqStep, Alterid: slotID, Lessonaudioid })
  return sound.Aufilecontent
}

/** Removes a slot's sound. In a voice version the slot then falls back to the default voice. */
export function clearSound(slotID: number, version = 0) {
  const [item, slot] = soundSlotOf(slotID)
  if (version) item.audios = item.audios.filter((one) => one.Alterid !== slotID || one.Lessonaudioid !== version)
  else Object.assign(item, { [`Aufilecontent${slot}`]: '', [`Aufilename${slot}`]: '' })
}
