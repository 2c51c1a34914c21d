import { customPinyin, pinyin } from 'pinyin-pro'

// The dictionary misreads these words of children's books, or lacks their neutral tone.
customPinyin({ 长成: 'zhǎng chéng', 朋友: 'péng you', 看看: 'kàn kan', 月亮: 'yuè liang', 星星: 'xīng xing' })

/** Spells Han characters in pinyin with tone numbers. The neutral tone is 5 for espeak-ng. */
const spell = (han: string) => ` ${pinyin(han, { toneType: 'num', v: true }).replaceAll('0', '5')} `

/**
 * Returns a text as SSML for espeak-ng's Mandarin voice. espeak-ng knows one reading for each character, whatever the word,
 * so it is given pinyin; the widest pitch range makes the tones distinct.
 */
export const mandarinMarkup = (text: string) =>
  `<speak><prosody range="99">${text.replace(/[<>&]/g, ' ').replace(/\p{sc=Han}+/gu, spell)}</prosody></speak>`
