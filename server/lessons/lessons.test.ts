import { randomBytes } from 'node:crypto'
import { writeFileSync, mkdirSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { storeFile, showFile, fillPictures, fillAudio } from '../media/records'
import { startTryout } from '../tryout'

const { house, people, ask, close } = await startTryout()
afterAll(close)
const { author, stranger } = people
const { tables } = house

const png = await sharp({ create: { width: 8, height: 4, channels: 3, background: 'red' } })
  .png()
  .toBuffer()
const wav = Buffer.concat([
  Buffer.from('RIFF....WAVEfmt '),
  Buffer.from([16, 0, 0, 0, 1, 0, 1, 0, 64, 31, 0, 0, 128, 62, 0, 0, 2, 0, 16, 0]),
  Buffer.from('data'),
  Buffer.from([4, 0, 0, 0, 1, 0, 1, 0]),
])

test('files', async () => {
  const { id } = await ask(author, 'lesson/insertlesson', { body: { title: '春', type: 2 } })
  const page = await ask(author, 'lesson/insertitem', { body: { lid: id, pid: 0, title: '1' }, query: { createitem0: 'true' } })
  const [bg] = tables.items.where({ Pid: page.id })
  await fillPictures(house, [bg!.Picid], png)
  await fillAudio(house, bg!.Auid, wav)
  const text = await ask(author, 'lesson/downloadlesson', { body: [id], query: { link: 1, rst: 0 } })
  const [lesson] = JSON.parse(text)
  console.log(
    text.length,
    lesson.Title,
    lesson.itemvs[0].itemvs[0].Picfilecontent,
    lesson.itemvs[0].itemvs[0].Aufilecontent.slice(0, 40),
  )
  const reply = await ask(stranger, 'lesson/uploadlesson', { form: { tid: 0, file: new Blob([gzipSync(text)]) } })
  console.log(reply)
  const [copy] = await ask(stranger, 'lesson/getlessons', { body: {} })
  const whole = await ask(stranger, 'lesson/getlesson', { body: { id: copy.ID } })
  console.log(whole.itemvs[0].itemvstatics[0])
})
