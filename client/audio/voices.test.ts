/*
 * Checks how a voice's code is split into the server's fields and joined again, and how settings
 * follow a change of voice. `applyVoice` changes the form in place, so within a test the order of
 * calls matters.
 */
import { expect, test } from 'vitest'
import { audioset, type Voice, voiceFamilies } from '../../records/speech'
import { settingsBody, applyVoice, toForm } from './voices'

const { basic, styled, emotional, local } = voiceFamilies
const voice = (Pid: number, Vstring: string, Content: object | string = ''): Voice => {
  return { ID: 1, Pid, Title: '小美', Vstring, Content: typeof Content === 'string' ? Content : JSON.stringify(Content) }
}

test.each([
  { chosen: voice(basic, '4100'), sent: { who: basic, per: '4100', voice: '4100' } },
  { chosen: voice(styled, 'mei,neural'), sent: { who: styled, per: null, voice: 'mei', voicetype: 'neural' } },
  { chosen: voice(emotional, 'mei_1'), sent: { who: emotional, per: null, voice: 'mei_1', voicetype: 'mei_1' } },
  { chosen: voice(local, 'cmn+m3'), sent: { who: local, per: null, voice: 'cmn+m3', voicetype: 'cmn+m3' } },
])('the voice $chosen.Vstring is sent, and found again in what was saved', ({ chosen, sent }) => {
  const form = { ...audioset, voicetype: chosen.Vstring }
  applyVoice(form, chosen)
  const body = settingsBody(form, chosen)
  expect(body).toMatchObject(sent)
  // The request spells some names differently from the saved record. A basic voice has no
  // `voicetype` in the body, so its code must come back from `Per`; for a styled one, `mei` and
  // `neural` are joined with a comma again.
  const saved = { ...audioset, Who: body.who, Per: body.per, voice: body.voice, voicetype: body.voicetype } as typeof audioset
  expect(toForm(saved).voicetype).toBe(chosen.Vstring)
})

test('a voice keeps to its own scales, languages and moods', () => {
  const content = { emotioncategory: { happy: '高兴' }, language: { zh: '中文' } }
  const form = { ...audioset, speed: 20, volume: 30, language: 'en', emotioncategory: 'happy' }
  applyVoice(form, voice(emotional, 'mei', content))
  // These are the emotional family's first values. Merely clamping 20 and 30 to its ranges would
  // give 6 and 10. The language is cleared because the voice offers only `zh`.
  expect(form).toMatchObject({ speed: 0, volume: 5, language: '' })
  form.speed = 2
  applyVoice(form, voice(local, 'cmn+m3'))
  expect(form).toMatchObject({ speed: 20, volume: 30 })
  applyVoice(form, voice(emotional, 'mei', content))
  expect(form).toMatchObject({ speed: 2, volume: 5 })
  expect(settingsBody(form, voice(emotional, 'mei', content))).toMatchObject({ emotioncategory: 'happy' })
  // A description that is not JSON counts as no options, so the mood still set in the form is sent
  // empty.
  expect(settingsBody(form, voice(emotional, 'mei', '只是说明'))).toMatchObject({ emotioncategory: '', language: '' })
})
