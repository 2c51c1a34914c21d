import { clamp } from '../../records/clamp'
import type { Body } from '../../records/record'
import { type Audioset, type Voice, voiceFamilies, type VoiceOptions } from '../../records/speech'
import type { Field, Option } from '../kit/fields'

const { basic, styled, emotional, local } = voiceFamilies

/** Returns the settings for editing. In the form, `voicetype` is the voice's whole code, whatever its family. */
export function toForm(settings: Audioset): Audioset {
  const { Who, Per, voice, voicetype } = settings
  const codes: Record<number, string> = { [basic]: Per ?? voice, [styled]: `${voice},${voicetype}` }
  return { ...settings, voicetype: codes[Who] ?? voicetype }
}

function supportedOptions(voice?: Voice): VoiceOptions {
  if (!voice?.Content || voice.Pid === local) return {}
  try {
    return JSON.parse(voice.Content)
  } catch {
    return {} // `Content` holds a plain description instead of options.
  }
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

/** Switches the form to a voice, and clamps the settings to the ranges of the voice's family. */
export function applyVoice(form: Audioset, voice: Voice) {
  form.Who = voice.Pid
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
    stylename: styles ? form.stylename : '',
    emotioncategory: styles ? form.emotioncategory : '',
    emotionintensity,
    language: language ? form.language : '',
  }
}
