import { audioFolders, gridPictures, pictureFolders, voiceSamples } from '../../records/folders'

const pictureTitles: Record<keyof typeof pictureFolders, string> = {
  selectpictreeID: '公共图库',
  perpictreeID: '个人图片',
  sysptpictreeID: '公共头像',
  perptpictreeID: '个人头像',
  syslspictreeID: '平台课程图片',
  perlspictreeID: '个人课程图片',
  sysctpictreeID: '平台场景',
  perctpictreeID: '个人场景',
  boardpictreeID: '白板',
  bbspictreeID: '提问图片',
  homepicsysID: '首页背景',
  syspictreeID: '系统配置文件',
}

const audioTitles: Record<keyof typeof audioFolders, string> = {
  selectautreeID: '公共音乐',
  perautreeID: '个人音频',
  syslsautreeID: '平台课程音频',
  perlsautreeID: '个人课程音频',
  testautreeID: '试听合成',
  offlineautreeID: '离线课程合成',
}

const rowsOf = (ids: Record<string, number>, titles: Record<string, string>) =>
  Object.entries(titles).map(([name, Title]) => ({ ID: ids[name]!, Title }))

/** The folders of the media library that the system itself uses. */
export const pictrees = rowsOf({ ...pictureFolders, gridPictures }, { ...pictureTitles, gridPictures: '字格' }).map((folder) => ({
  ...folder,
  Vinteger: 1,
}))

export const autrees = rowsOf({ ...audioFolders, voiceSamples }, { ...audioTitles, voiceSamples: '音色样本' })
