import { readdirSync } from 'node:fs'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { pictureFolders } from '../../records/folders'
import { lessonTypes } from '../../records/lesson'
import { mediaKinds } from '../../records/media'
import { soundKept } from '../../records/speech'
import { run } from '../services/run'
import { startTestServer } from '../testing/testServer'
import { ffmpeg } from './ffmpeg'
import { mediaFolder } from './files'
import { copyPicture, replacePictureFile } from './records'
import { sanitizeSvg } from './svg'

const server = await startTestServer()
afterAll(server.close)
const { context, people, call, address } = server
const { pictures, audios, items } = context.tables
const { author } = people

const red = { create: { width: 600, height: 300, channels: 3, background: 'red' } } as const
const paint = async (background: string) =>
  new Blob([
    await sharp({ create: { ...red.create, background } })
      .png()
      .toBuffer(),
  ])
const png = await paint('red')
const lesson = context.tables.lessons.insert({ Cid: author.ID, Title: '春', Type: lessonTypes.pages })
const pictureSlot = () => pictures.insert({ Cid: author.ID, Tid: pictureFolders.perlspictreeID })
const slots = { Picid: pictureSlot(), Picid1: pictureSlot(), Auid: audios.insert({ Cid: author.ID }) }
const page = items.get(items.insert({ Lid: lesson, Title: '1', ...slots }))!
const library = pictureFolders.selectpictreeID

const storedFiles = () => readdirSync(mediaFolder(context.folder)).toSorted()
/** Unused files are deleted only after the request that freed them. */
const expectFilesSoon = () => expect.poll(storedFiles)

test('a file is what its content says, and what is no medium is refused', async () => {
  const upload = (content: BlobPart, name: string) =>
    call(author, 'pic/uploadpicture', { form: { ids: page.Picid, file: new File([content], name) } })
  const endless = `<svg><text>${'&amp;'.repeat(100_000)}</text></svg>`
  for (const content of ['<?php evil() ?>', '<html><svg></svg></html>', 'hello', '\x89PNG\r\n\x1a\n', endless])
    expect(await upload(content, 'a.png')).toEqual({ code: 1, msg: '上传文件格式错误！' })
  expect(await upload(new Uint8Array(10 * 2 ** 20 + 1), 'a.png')).toEqual({ code: 1, msg: '上传文件大小不能超过10M！' })
  expect(storedFiles()).toEqual([])

  expect(await upload(await png.arrayBuffer(), '../../a.exe')).toMatchObject({ code: 0 })
  const { Filename, Filename_0, ...fields } = pictures.get(page.Picid)!
  expect(fields).toMatchObject({ Type: mediaKinds.picture, Type_0: mediaKinds.picture, Width: 600, Height: 300 })
  expect(storedFiles()).toEqual([Filename, Filename_0].toSorted())
  expect(Filename).toMatch(/^\w+\.png$/)
})

test('one unusable file among several is named, and none of them is stored', async () => {
  const before = storedFiles()
  const files = { file: new File([png], '猫.png'), file1: new File(['hello'], '"狗".png') }
  const reply = await call(people.administrator, 'pic/uploadpictures', { form: { tid: library, ...files } })
  expect(reply.msg).toBe('"狗".png：上传文件格式错误！')
  await expectFilesSoon().toEqual(before)
})

test('a file takes the place of the one of its name, unless that is of another kind', async () => {
  const upload = async (name: string, content: Blob) => {
    const file = new File([content], name)
    await call(people.administrator, 'pic/uploadpictures', { form: { tid: library, replace: 1, file } })
    return pictures.where({ Title: '猫' }).map(({ Type }) => Type)
  }
  expect(await upload('猫.png', png)).toEqual([mediaKinds.picture])
  expect(await upload('猫.jpg', png)).toEqual([mediaKinds.picture])
  expect(await upload('猫.zip', new Blob(['PK\x03\x04']))).toEqual([mediaKinds.picture, mediaKinds.package])
  pictures.remove(pictures.ids({ Title: '猫' }))
})

test('pictures that refer to another outlive it, and its file goes with the last of them', async () => {
  const [a, b, c] = [1, 2, 3].map((Seq) => pictures.insert({ Tid: library, Seq, Cid: author.ID })) as [number, number, number]
  await call(author, 'pic/uploadpicture', { form: { ids: a, file: await paint('blue') } })
  await call(author, 'pic/linkpicture', { query: { sourceid: a }, body: [b] })
  await call(author, 'pic/linkpicture', { query: { sourceid: b }, body: [c] })
  const { Filename } = pictures.get(a)!
  const listed = async () =>
    (await call(author, 'pic/getpictures', { form: { tid: library } })).map((row: object) => Object.values(row))
  expect(await call(author, 'pic/getlinks', { query: { id: a } })).toBe(2)

  await call(author, 'pic/deletepicture', { body: { id: a } })
  expect(pictures.where({ ID: [b, c] })).toMatchObject([
    { Linkid: 0, Filename },
    { Linkid: 0, Filename },
  ])
  expect(await listed()).toEqual([
    expect.arrayContaining([b, `/Pictures/${Filename}`]),
    expect.arrayContaining([c, `/Pictures/${Filename}`]),
  ])

  await call(author, 'pic/copypicture', { query: { sourceid: c }, body: [page.Picid1] })
  pictures.remove([b, c])
  await new Promise(setImmediate)
  expect(storedFiles()).toContain(Filename)
  await call(author, 'pic/deletepicture', { body: { id: page.Picid1 } })
  expect(pictures.get(page.Picid1)).toMatchObject({ Filename: '', Type: mediaKinds.none })
  await expectFilesSoon().not.toContain(Filename)
})

test('exercises have no pages whose background could be replaced, in whatever way', async () => {
  const exercise = context.tables.lessons.insert({ Cid: author.ID, Type: lessonTypes.steps })
  const toLessons = { query: { sourceid: pictures.insert({ Tid: library }), islesson: 1 }, body: [exercise] }
  const replies = [
    call(author, 'pic/uploadpicture', { form: { ids: exercise, islesson: 1, file: png } }),
    call(author, 'pic/copypicture', toLessons),
    call(author, 'pic/linkpicture', toLessons),
  ]
  for (const reply of await Promise.all(replies)) expect(reply).toMatchObject({ code: 1, msg: '没有找到图片！' })
})

test('a copy made while its source gets a new file keeps the old one', async () => {
  const [source, copy] = [pictures.insert({ Cid: author.ID }), pictures.insert({ Cid: author.ID })]
  const replace = async (colour: string) =>
    replacePictureFile(context, [source], new Uint8Array(await (await paint(colour)).arrayBuffer()))
  const { Filename } = await replace('green')
  const replacing = replace('yellow')
  copyPicture(context, source, copy)
  await replacing
  expect(pictures.get(copy)!.Filename).toBe(Filename)
  expect(pictures.get(source)!.Filename).not.toBe(Filename)
})

test('equal content is stored once, and stays for as long as a record has it', async () => {
  const before = storedFiles()
  const ids = [1, 2, 3].map(() => pictures.insert({ Cid: author.ID }))
  const photo = await paint('purple')
  await call(author, 'pic/uploadpicture', { form: { ids: ids[0]!, file: photo } })
  const { Filename, Filename_0 } = pictures.get(ids[0]!)!
  // The first picture is deleted while the same content arrives for the others.
  const uploads = ids.slice(1).map((id) => call(author, 'pic/uploadpicture', { form: { ids: id, file: photo } }))
  pictures.remove([ids[0]!])
  await Promise.all(uploads)
  const [second, third] = pictures.where({ ID: ids })
  expect(second).toMatchObject({ Filename: third!.Filename, Filename_0: third!.Filename_0 })
  expect([Filename, Filename_0]).not.toContain(second!.Filename)
  await expectFilesSoon().toEqual([...before, second!.Filename, second!.Filename_0].toSorted())
  pictures.remove(ids)
  await expectFilesSoon().toEqual(before)
})

test('files are served in byte ranges, to every origin, and never as pages', async () => {
  const drawing = `<?xml version="1.0"?><!DOCTYPE svg [<!ENTITY x "y">]>
    <svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 4" onload="alert(1)"><script>alert(2)</script>
    <style>@import url(//evil?4;7); @font-face{src:url(//evil)} a{}</style><foreignObject><iframe src="//evil"/></foreignObject>
    <a href="javascript:alert(3)"><text>5<a href="//evil">6</a></text></a><image href="https://evil/a.png"/><rect fill="url(//evil)" width="4" height="4"/>
    <set attributeName="onclick" to="alert(6)"/><animate attributeName="href" to="javascript:alert(7)"/>
    <g id="a"><path d="M0 0h4" stroke="&#x72;ed"/></g><use xlink:href="#a"/></svg>`
  await call(author, 'pic/updatepic', { form: { id: page.Picid, file: new Blob([drawing]) } })
  const { Filename } = pictures.get(page.Picid)!
  const file = await fetch(`${address}/Pictures/${Filename}?123`)
  expect(await file.text()).toMatchInlineSnapshot(`
    "<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" viewBox="0 0 4 4">
        <style>  a{}</style>
        <g><text>5<tspan>6</tspan></text></g><image/><rect width="4" height="4"/>
        <animate to="javascript:alert(7)"/>
        <g id="a"><path d="M0 0h4" stroke="red"/></g><use xlink:href="#a"/></svg>"
  `)
  expect(Object.fromEntries(file.headers)).toMatchObject({
    'access-control-allow-origin': '*',
    'content-type': 'image/svg+xml',
    'content-security-policy': expect.stringContaining("default-src 'none'"),
    'x-content-type-options': 'nosniff',
  })
  const range = await fetch(`${address}/Pictures/${Filename}`, { headers: { Range: 'bytes=1-3' } })
  expect([range.status, await range.text()]).toEqual([206, 'svg'])
})

test.each([
  ['UTF-16', Buffer.from('\uFEFF<svg:svg width="9"><svg:text>你好</svg:text></svg:svg>', 'utf16le')],
  ['GB 2312', Buffer.from('<svg width="9"><text>\xc4\xe3\xba\xc3</text></svg>', 'latin1')],
])('an SVG in %s keeps its text', async (_, content) => {
  expect(await call(author, 'pic/updatepic', { form: { id: page.Picid, file: new Blob([content]) } })).toMatchObject({ code: 0 })
  const { Filename } = pictures.get(page.Picid)!
  expect(await (await fetch(`${address}/Pictures/${Filename}`)).text()).toMatch(/^<svg .*width="9"><text>你好<\/text><\/svg>$/)
})

const withEntities = (declarations: string, content: string) => `<!DOCTYPE svg [${declarations}]><svg>${content}</svg>`

test.each([
  ['<!ENTITY st0 "fill:#f00;">', '<g style="&st0;"/>', '<g style="fill:#f00;"/>'],
  [`<!ENTITY a '" onload="&#60;'>`, '<g id="&a;"/>', '<g id="&quot; onload=&quot;&lt;"/>'],
  ['<!ENTITY a "javascript:">', '<use href="&a;alert(1)"/>', '<use/>'],
  ['', String.raw`<style>.\31 a{font-family:'\5FAE\8F6F'}</style>`, String.raw`.\31 a{font-family:'\5FAE\8F6F'}`],
])('an SVG keeps what its entities and escapes mean: %s%s', (declarations, content, kept) => {
  expect(sanitizeSvg(withEntities(declarations, content))).toContain(kept)
})

test.each([
  ['<!ENTITY a SYSTEM "file:///etc/passwd">', '<text>&a;</text>', '无法读取'],
  ['<!ENTITY a "<script/>">', '&a;', '无法读取'],
  ['<!ENTITY a "ha"><!ENTITY b "&a;&a;">', '<text>&b;</text>', '无法读取'],
  [`<!ENTITY a "${'a'.repeat(2 ** 16)}">`, '<g id="&a;"/>'.repeat(200), '太大'],
  ['<!ENTITY a "ur">', '<g style="fill:&a;l(//evil)"/>', '其他文件'],
  ['', '<style>a{fill:url(//evil)}</style>', '其他文件'],
  ['', '<style>a{fill:\\75\r\nr\\l(//evil)}</style>', '其他文件'],
  ['', '<style>a{fill:url(\\22#a)}</style>', '其他文件'],
  ['', '<style>@\\69mport "//evil";</style>', '其他文件'],
])('an SVG that would lose its look is refused with the reason: case %#', (declarations, content, reason) => {
  expect(() => sanitizeSvg(withEntities(declarations, content))).toThrow(reason)
})

test('subtitles are WebVTT, whatever they were, and what is none is refused at once', async () => {
  const upload = (text: string) => call(author, 'item/uploadvtfile', { form: { itid: page.ID, file: new Blob([text]) } })
  expect(await upload(`1${'\n'.repeat(2 ** 20)}`)).toEqual({ code: 1, msg: '上传文件格式错误！' })
  for (const text of ['[Script Info]\n', 'WEBVTT\n\n'])
    expect(await upload(text)).toEqual({ code: 1, msg: '文件中没有可以读取的字幕！' })
  const cue = '00:00:00,000 --> 00:00:01,000\n你好\n'
  const indented = '  [Script Info]\n  [Events]\n  Dialogue: 0,0:00:00.00,0:00:01.00,Default,,0,0,0,,你好\n'
  for (const text of [
    `1\n${cue}`,
    cue,
    '1\n00:00:00 --> 00:00:01\n你好\n',
    `字幕组\n\n1\n${cue}`,
    indented,
    `; 字幕组\n${indented}`,
    'WEBVTT\n\n00:00,000 --> 00:01,000\n你好',
  ]) {
    expect(await upload(text)).toMatchObject({ code: 0 })
    const { Filename } = pictures.get(items.get(page.ID)!.Vtid)!
    expect(await (await fetch(`${address}/Pictures/${Filename}`)).text()).toMatch(/^WEBVTT\s+00:00.000 --> 00:01.000\s+你好/)
  }
})

test('a text becomes a sound in its slot, or in the slot of a voice version', async () => {
  const version = context.tables.lessonaudios.insert({ Lessonid: lesson, Title: '爸爸' })
  const { url } = await call(author, 'au/makeaudio', { body: { id: page.Auid, txt: '春天来了' } })
  const other = await call(author, 'au/makeaudio', {
    body: { id: page.Auid, txt: '春天来了' },
    query: { lessonaudioid: version },
  })
  expect(audios.get(page.Auid)).toMatchObject({ Txt: '春天来了', Filename: url.split('/').pop() })
  expect(audios.where({ Alterid: page.Auid })).toMatchObject([{ Lessonaudioid: version, Filename: other.url.split('/').pop() }])
  const seconds = await run('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', `${address}${url}`])
  // Four syllables; a wrong voice spells them out.
  expect(Number(seconds)).toBeGreaterThan(1)
  expect(Number(seconds)).toBeLessThan(2.2)
})

test('a line gets the sound that is heard in the voice version, and keeps its own if there is none', async () => {
  const line = (Filename: string) => {
    const Auid = audios.insert({ Cid: author.ID, Filename })
    items.insert({ Lid: lesson, Auid })
    return Auid
  }
  const [source, target, silent] = [line('1.mp3'), line('2.mp3'), line('')]
  const lessonaudioid = context.tables.lessonaudios.insert({ Lessonid: lesson, Title: '奶奶' })
  const variant = (Alterid: number, Filename = '') => audios.insert({ Alterid, Lessonaudioid: lessonaudioid, Filename })
  // It was recorded in this voice once, and the recording was deleted.
  const deleted = variant(source)
  const own = variant(target, 'own.mp3')
  const copy = (sourceid: number) => call(author, 'au/copyaudio1', { query: { sourceid, targetid: target, lessonaudioid } })

  expect(await copy(silent)).toEqual({ code: 1, msg: '找不到音频文件！' })
  expect(audios.get(own)!.Filename).toBe('own.mp3')
  await copy(source)
  expect(audios.get(own)!.Filename).toBe('1.mp3')
  audios.update(deleted, { Filename: 'grandma.mp3' })
  await copy(source)
  expect([audios.get(own)!.Filename, audios.get(target)!.Filename]).toEqual(['grandma.mp3', '2.mp3'])
})

test('synthesis replaces no sound that it was not asked to', async () => {
  const wav = await ffmpeg('-f', 'lavfi', '-i', 'sine=d=0.3', '-f', 'wav', '-')
  const id = audios.insert({ Cid: author.ID })
  items.update(page.ID, { Auid0: id })
  const make = (more = {}) => call(author, 'au/makeaudio', { body: { id, txt: '哨小离家', title: '少小离家', ...more } })
  const record = () => call(author, 'au/uploadaudio', { form: { id, file: new File([new Uint8Array(wav)], 'a.wav') } })
  const kept = { code: 1, msg: soundKept }
  const file = () => audios.get(id)!.Filename

  const { url } = await make()
  expect(audios.get(id)).toMatchObject({ Txt: '哨小离家', Written: '少小离家' })
  expect(await make({ filename: '' })).toEqual(kept)
  expect(await make({ filename: url, speed: 9 })).toMatchObject({ code: 0 })

  // Somebody records while the text is being spoken.
  const [made] = await Promise.all([make({ txt: '很长的话。'.repeat(100) }), record()])
  expect(made).toEqual(kept)
  const own = file()
  expect(own).toMatch(/wav$/)
  expect(await make()).toEqual(kept)
  expect(file()).toBe(own)
  expect(await make({ filename: `/Pictures/${own}` })).toMatchObject({ code: 0 })
})

test('a request is spoken with its own settings, and Chinese by a voice that can read it', async () => {
  const seconds = async (more: object) => {
    const { url } = await call(author, 'au/testaudio', { body: { txt: '床前明月光', ...more } })
    return Number(await run('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', `${address}${url}`]))
  }
  const usual = await seconds({})
  await call(author, 'au/updateaudioset', { body: { voice: 'en-gb+m3', speed: 30 } })
  // An English voice alone says "Chinese letter" five times.
  expect(await seconds({ speed: 5 })).toBeLessThan(usual * 1.5)
  expect(await seconds({ voice: 'cmn+f2', speed: 5 })).toBeCloseTo(usual, 1)
})

test('a folder that gets another ID keeps what is in it', async () => {
  const [, folder = 0, inner = 0] = [100, 0, 0].map((ID) => context.tables.pictrees.insert({ ID, Title: '动物' }))
  context.tables.pictrees.update(inner, { Pid: folder })
  const picture = pictures.insert({ Tid: folder })
  const renumber = (id: number) =>
    call(people.administrator, 'pic/updatepictree', { query: { id0: folder }, body: { id, pid: 0, title: '植物' } })
  expect(await renumber(inner)).toMatchObject({ code: 1 })
  expect(await renumber(200)).toMatchObject({ code: 0 })
  expect(context.tables.pictrees.get(200)).toMatchObject({ Title: '植物' })
  expect([context.tables.pictrees.get(inner)!.Pid, pictures.get(picture)!.Tid]).toEqual([200, 200])
  // 201 is the next free ID, so the folder would be its own parent.
  expect(await call(people.administrator, 'pic/insertpictree', { body: { pid: 201, title: '鸟' } })).toMatchObject({ code: 1 })
})

test.each([
  ['pic/updatepicture', pictures],
  ['au/updateaudio', audios],
] as const)('%s moves nothing into a folder that does not exist', async (endpoint, table) => {
  const id = table.insert({ Cid: author.ID })
  const move = (tid: number) => call(people.administrator, endpoint, { query: { id0: id }, body: { title: '雪', tid } })
  expect(await move(98765)).toEqual({ code: 1, msg: '没有找到目录！', field: 'Tid' })
  expect(await move(0)).toMatchObject({ code: 0 })
})
