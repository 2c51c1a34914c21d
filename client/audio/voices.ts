import { clamp } from '../../records/clamp'
import type { Body } from '../../records/record'
import { type Audioset, audioset, type Voice, voiceFamilies, type VoiceOptions } from '../../records/speech'
import type { Field, Option } from '../kit/fields'

const { basic, styled, emotional, local } = voiceFamilies

/** Returns the settings for editing. In the form, `voicetype` is the voice's whole code, whatever its family. */
export function toForm(settings: Audioset): Audioset {
  const { Who, Per, voice, voicetype } = settings
  const codes: Record<number, string> = { [basic]: Per ?? voice, [styled]: `${voice},${voicetype}` }
  return { ...settings, voicetype: codes[Who] ?? voicetype }
}

function parse<T extends object>(json: string): Partial<T> {
  try {
    return JSON.parse(json || '{}')
  } catch {
    return {} // `Content` of a voice may hold a plain description instead of options.
  }
}
const supportedOptions = (voice?: Voice): VoiceOptions => (voice && voice.Pid !== local ? parse(voice.Content) : {})

type Scales = Pick<Audioset, 'speed' | 'pitch' | 'volume'>
const scalesOf = ({ speed, pitch, volume }: Scales): Scales => ({ speed, pitch, volume })
/** Where each family begins: at normal speed. */
const firstScales: Record<number, Scales> = {
  [local]: scalesOf(audioset),
  [styled]: scalesOf(audioset),
  [emotional]: { speed: 0, pitch: 10, volume: 5 },
}
const optionsOf = (titles: Record<string, string> = {}): Option[] =>
  Object.entries(titles).map(([value, Title]) => ({ Title, value }))

/** Returns the fields for the settings that a voice supports. */
export function voiceFields(voice?: Voice): Field<Audioset>[] {
  const { style_name, emotioncategory, language } = supportedOptions(voice)
  const slider = (label: string, field: Field<Audioset>['field'], min: number, max: number, ...families: number[]) => {
    return { label, field, as: 'slider', stops: true, min, max, when: ({ Who }: Audioset) => families.includes(Who) } as const
  }
  const select = (label: string, field: Field<Audioset>['field'], titles: Record<string, string> | undefined, family: number) => {
    const options = optionsOf(titles)
    return { label, field, as: 'select', options, when: ({ Who }: Audioset) => Who === family && options.length > 0 } as const
  }
  return [
    select('情感', 'stylename', style_name, styled),
    select('情感', 'emotioncategory', emotioncategory, emotional),
    ...(emotioncategory ? [slider('情感程度', 'emotionintensity', 50, 200, emotional)] : []),
    select('语言', 'language', language, voice?.Pid === styled ? styled : emotional),
    slider('语速', 'Spd', 0, 15, basic),
    slider('音调', 'Pit', 0, 15, basic),
    slider('音量', 'Vol', 0, 9, basic),
    slider('语速', 'speed', 2, 30, styled, local),
    slider('语速', 'speed', -2, 6, emotional),
    slider('音高', 'pitch', 1, 30, styled, local),
    slider('音量', 'volume', 1, 30, styled, local),
    slider('音量', 'volume', 1, 10, emotional),
  ]
}

/** Switches the form to a voice. Another family gets the settings that it had, and those of the former one are kept. */
export function applyVoice(form: Audioset, voice: Voice) {
  if (form.Who !== voice.Pid) {
    const scales = { ...firstScales, ...parse<Record<number, Scales>>(form.Scales), [form.Who]: scalesOf(form) }
    Object.assign(form, scales[voice.Pid], { Who: voice.Pid, Scales: JSON.stringify(scales) })
  }
  if (!(form.language in (supportedOptions(voice).language ?? {}))) form.language = ''
  for (const { field, min = -Infinity, max = Infinity, when } of voiceFields(voice))
    if (typeof form[field] === 'number' && when!(form)) Object.assign(form, { [field]: clamp(form[field] as number, min, max) })
}

/** Returns the settings in the server's format. Options that the voice lacks are sent empty. */
export function settingsBody(form: Audioset, voice?: Voice): Body<Audioset> {
  const { Who, voicetype: code, speed, pitch, volume, emotionintensity } = form
  const [name = '', kind = ''] = code.split(',')
  const { style_name, emotioncategory, language } = supportedOptions(voice)
  const styles = style_name ?? emotioncategory
  return {
    id: form.ID,
    who: Who,
    per: Who === basic ? code : null,
    spd: form.Spd,
    pit: form.Pit,
    vol: form.Vol,
    voice: name,
    ...(Who !== basic && { voicetype: Who === styled ? kind : code }),
    speed,
    pitch,
    volume,
    scales: form.Scales,
    stylename: styles ? form.stylename : '',
    emotioncategory: styles ? form.emotioncategory : '',
    emotionintensity,
    language: language ? form.language : '',
  }
}
