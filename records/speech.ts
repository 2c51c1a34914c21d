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

/** How a user has texts spoken. */
export const audioset = {
  ID: 0,
  Userid: 0,
  /** family of the chosen voice */
  Who: voiceFamilies.local,
  /** family 66: the voice, speed and pitch 0 to 15, volume 0 to 9 */
  Per: null as string | null,
  Spd: 5,
  Pit: 5,
  Vol: 5,
  /** the other families: the voice's code up to its comma; what follows the comma in family 59, else the whole code */
  voice: 'cmn+f2',
  voicetype: 'cmn+f2',
  speed: 5,
  pitch: 10,
  volume: 30,
  /** family 59 */
  stylename: '',
  /** family 71; percent */
  emotioncategory: 'neutral',
  emotionintensity: 100,
  /** families 59 and 71 */
  language: '',
  /** the text to try the voice with */
  Txt: '',
}
export type Audioset = typeof audioset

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
  /** 1 trained */
  Status: 0,
  Seq: 0,
  Content: '',
  Cdate: null as string | null,
  /** end of the paid upkeep */
  Payto: null as string | null,
  /** trainings left */
  Traintimes: 10,
}

/** What replies add: 1 when the upkeep has run out. */
export const timbreReplyFields = { Expire: 0 }

export type Timbre = typeof timbre & typeof timbreReplyFields
