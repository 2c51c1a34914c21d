import { existsSync } from 'node:fs'
import { copyFile, mkdir, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gridPictures, lessonRoot, pictureFolders } from '../../records/folders'
import { uses } from '../../records/item0'
import { mediaKinds, type Picture } from '../../records/media'
import { sysNodes } from '../../records/sys'
import type { ServerContext } from '../db/context'
import type { Caller } from '../http/endpoint'
import { foldersUnder } from '../db/folderTrees'
import { newItem, newLesson } from '../lessons/itemTree'
import { mediaFolder, mediaPath, type StoredFile } from '../media/files'
import { setPictureFile, storeFiles } from '../media/records'
import { comfort, lessonDefaults, praise, samples } from './content'
import type { Ledger } from './ledger'
import { generatedMedia, speechFile } from './media'
import type { SampleItem } from './sampleItem'
import { fillScenes, sceneKeys } from './scenes'

/** Pictures that come with the system, by the folder where people choose them. */
const library: [folder: number, titles: Record<string, string>][] = [
  [
    pictureFolders.selectpictreeID,
    {
      小兔: 'rabbit',
      奶牛: 'cow',
      绵羊: 'sheep',
      小鸟: 'bird',
      燕子: 'swallow',
      小鱼: 'fish',
      蝴蝶: 'butterfly',
      毛毛虫: 'caterpillar',
      种子: 'plant-seed',
      小芽: 'plant-sprout',
      小苗: 'plant-sapling',
      大树: 'plant-tree',
      春天: 'season-spring',
      夏天: 'season-summer',
      秋天: 'season-autumn',
      冬天: 'season-winter',
      早晨: 'day-morning',
      中午: 'day-noon',
      傍晚: 'day-evening',
      夜晚: 'day-night',
      草地: 'home-morning',
      海边: 'home-seaside',
      花树: 'home-blossom',
      星星: 'star',
      奖章: 'medal',
    },
  ],
  [pictureFolders.homepicsysID, { 清晨: 'home-morning', 海边: 'home-seaside', 花树: 'home-blossom' }],
  [gridPictures, { 田字格: 'grid-tian', 米字格: 'grid-mi', 回宫格: 'grid-hui', 方格: 'grid-fang' }],
  [
    pictureFolders.sysptpictreeID,
    {
      小兔: 'face-rabbit',
      熊猫: 'face-panda',
      小猫: 'face-cat',
      小熊: 'face-bear',
      小牛: 'face-cow',
      小羊: 'face-sheep',
      小鸟: 'face-bird',
      小鱼: 'face-fish',
    },
  ],
]

/** Feedback sounds, by the row of the system table that they are attached to. */
const sounds: [node: number, titles: Record<string, string>][] = [
  [sysNodes.rightSounds, { 叮咚: 'right.mp3', 小星星: 'right-star.mp3' }],
  [sysNodes.wrongSounds, { 咚咚: 'wrong.mp3' }],
  [sysNodes.turnSounds, { 翻书: 'turn.mp3' }],
  [sysNodes.rightClips, Object.fromEntries(praise.map((text) => [text, speechFile(text)]))],
  [sysNodes.wrongClips, Object.fromEntries(comfort.map((text) => [text, speechFile(text)]))],
]

const pictureKey = (folder: number, title: string) => `picture/${folder}/${title}`
const soundKey = (node: number, title: string) => `sound/${node}/${title}`
const lessonKey = (title: string | undefined) => `lesson/${title}`

/** Adds the library pictures, sounds, sample lessons and scenes that the store has never had. `author` is an administrator. */
export async function seedLessons(context: ServerContext, author: Caller, ledger: Ledger) {
  const keys = [
    ...library.flatMap(([folder, titles]) => Object.keys(titles).map((title) => pictureKey(folder, title))),
    ...sounds.flatMap(([node, titles]) => Object.keys(titles).map((title) => soundKey(node, title))),
    ...samples.map(({ Title }) => lessonKey(Title)),
    ...sceneKeys,
  ]
  if (keys.every((key) => ledger.has(key))) return
  const names = await readdir(generatedMedia)
  const spoken = names.filter((name) => name.endsWith('.mp3') && !existsSync(mediaPath(context.folder, name)))
  const drawn = names.filter((name) => name.endsWith('.webp'))
  await mkdir(mediaFolder(context.folder), { recursive: true })
  await Promise.all(spoken.map((name) => copyFile(join(generatedMedia, name), mediaPath(context.folder, name))))
  const pictures = await Promise.all(drawn.map((name) => readFile(join(generatedMedia, name))))
  await storeFiles(context, pictures, [mediaKinds.picture], (stored) => {
    const drawings = new Map(stored.map((file, index) => [drawn[index]!.replace('.webp', ''), file]))
    fillLibrary(context, author, drawings, ledger)
    fillCatalogue(context, author, drawings, ledger)
    fillScenes(context, author, drawings, ledger)
  })
  // In an older store most lessons are there already, or were deleted, and need no sounds.
  context.store.releaseFiles(spoken)
}

type Drawings = ReadonlyMap<string, StoredFile>

function fillLibrary({ tables }: ServerContext, author: Caller, drawings: Drawings, ledger: Ledger) {
  const add = (titles: Record<string, string>, key: (title: string) => string, fields: (name: string) => Partial<Picture>) =>
    Object.entries(titles).forEach(([Title, name], index) => {
      if (!ledger.claim(key(Title))) return
      tables.pictures.insert({ Title, Seq: 10 * (index + 1), Cid: author.ID, Cdate: new Date().toISOString(), ...fields(name) })
    })
  for (const [Tid, titles] of library)
    add(
      titles,
      (title) => pictureKey(Tid, title),
      (name) => ({ Tid, ...drawings.get(name) }),
    )
  for (const [Sysid, titles] of sounds)
    add(
      titles,
      (title) => soundKey(Sysid, title),
      (Filename) => ({ Tid: pictureFolders.syspictreeID, Sysid, Type: mediaKinds.sound, Filename }),
    )
}

function fillCatalogue(context: ServerContext, author: Caller, drawings: Drawings, ledger: Ledger) {
  const { tables } = context
  const folders = tables.syss.where({ ID: foldersUnder(context, lessonRoot) })
  const effect = (Sysid: number) => tables.pictures.where({ Sysid })[0]?.ID ?? 0

  const setPicture = (slot: number, name: string | undefined) => name && setPictureFile(context, [slot], drawings.get(name)!)
  function setSpeech(slot: number, text: string | undefined) {
    if (text) tables.audios.update(slot, { Txt: text, Written: text, Filename: speechFile(text) })
  }

  function add(item: SampleItem, Lid: number, Pid: number, index: number) {
    const { picture, picture1, speech, speech0, children = [], untilTouched, ...fields } = item
    // An element that depends on the page itself shows until the page's first element is read.
    const Mid = untilTouched ? String(Pid) : ''
    const id = newItem(context, author, { Seq: 10 * (index + 1), Static: uses.dynamic, Mid, ...fields, Lid, Pid })
    const { Picid, Picid1, Auid, Auid0 } = tables.items.get(id)!
    setPicture(Picid, picture)
    setPicture(Picid1, picture1)
    setSpeech(Auid, speech ?? fields.Title)
    setSpeech(Auid0, speech0)
    children.forEach((item, childIndex) => add(item, Lid, id, childIndex))
  }

  samples.forEach(({ folder, cover, children = [], ...fields }, index) => {
    if (!ledger.claim(lessonKey(fields.Title))) return
    const id = newLesson(context, author, {
      Classify: folders.find(({ Title }) => Title === folder)?.ID ?? lessonRoot,
      Seq: 10 * (index + 1),
      Auidc: effect(sysNodes.rightSounds),
      Auidf: effect(sysNodes.wrongSounds),
      Auidp: effect(sysNodes.turnSounds),
      ...lessonDefaults,
      ...fields,
    })
    const { Picid0, Picid1 } = tables.lessons.get(id)!
    setPicture(Picid0, cover)
    setPicture(Picid1, cover)
    children.forEach((item, childIndex) => add(item, id, 0, childIndex))
  })
}
