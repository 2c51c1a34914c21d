import { fieldsOf } from './record'
import type { Sys } from './sys'

/** A voice that speaks texts: a value of the system table, in the directory of its family (see `voiceFamilies`). */
export type Voice = Pick<Sys, 'ID' | 'Pid' | 'Title' | 'Vstring' | 'Content'>

/** `Content` of a voice as JSON: titles of what it offers, by their codes. */
export interface VoiceOptions {
  emotioncategory?: Record<string, string>
  style_name?: Record<string, string>
  language?: Record<string, string>
}

/** Directories of the voices. Which settings a voice takes depends on its family; the local ones need no service. */
export const voiceFamilies = { basic: 66, styled: 59, emotional: 71, local: 78 }

/** A user's settings for speech synthesis. */
export const audioset = {
  ID: 0,
  Userid: 0,
  /** family of the chosen voice, see `voiceFamilies` */
  Who: voiceFamilies.local,
  /** the basic family: the voice, speed and pitch 0 to 15, volume 0 to 9 */
  Per: null as string | null,
  Spd: 5,
  Pit: 5,
  Vol: 5,
  /** the other families: the voice's code up to its comma; what follows the comma in the styled family, else the whole code */
  voice: 'cmn+f2',
  voicetype: 'cmn+f2',
  speed: 5,
  pitch: 10,
  volume: 30,
  /** These three of the other families, by family, as JSON: each has scales of its own. */
  Scales: '',
  /** the styled family */
  stylename: '',
  /** the emotional family; percent */
  emotioncategory: 'neutral',
  emotionintensity: 100,
  /** the styled and emotional families */
  language: '',
  /** the text to try the voice with */
  Txt: '',
}
export type Audioset = typeof audioset

/** The settings that a synthesis follows. Its request carries them, so that it doesn't depend on what is chosen meanwhile. */
export const spokenSettings = fieldsOf(audioset).filter((field) => !['ID', 'Userid', 'Txt', 'Scales'].includes(field))

/** Why a synthesis has left a slot as it is. */
export const soundKept = '这里已经有别的语音，没有替换它！'

/** The values of a cloned voice's `Status`. */
export const timbreStates = { untrained: 0, trained: 1 }

/** A voice cloned from a user's own recordings. */
export const timbre = {
  ID: 0,
  Title: '',
  Cid: 0,
  /** its owner */
  Userid: 0,
  /** the speech service's name for it, '' until it is paid for */
  Speakerid: '',
  /** the recording it was last trained on */
  Audioid: 0,
  Valid: 1,
  Status: timbreStates.untrained,
  Seq: 0,
  Content: '',
  Cdate: null as string | null,
  /** end of the paid period */
  Payto: null as string | null,
  /** trainings left */
  Traintimes: 10,
}

/** The fields that replies add: 1 when the paid period has ended. */
export const timbreReplyFields = { Expire: 0 }

export type Timbre = typeof timbre & typeof timbreReplyFields

/** The refusal of a school that has no speech recognition. A child's recording is then kept for his teacher. */
export const noSpeechRecognition = '没有设置语音识别服务，请联系管理员！'
