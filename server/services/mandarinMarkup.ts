import { customPinyin, pinyin } from 'pinyin-pro'

// The dictionary misreads these words of children's books, or lacks their neutral tone.
customPinyin({ 长成: 'zhǎng chéng', 朋友: 'péng you', 看看: 'kàn kan', 月亮: 'yuè liang', 星星: 'xīng xing' })

const digitNames = '零一二三四五六七八九'
const signNames = new Map(Object.entries({ '+': '加', '-': '减', '×': '乘', '÷': '除以', '=': '等于' }))
const digitByDigit = (number: string) => number.replace(/\d/g, (digit) => digitNames[Number(digit)]!)
const measureWords = '个只条本张头匹把件双对位名朵棵颗粒块片座间辆艘架支枝根首句杯碗瓶盘次遍天岁元'

/** Writes out what espeak-ng misreads: it skips decimal points, says 二只 for 2只, and reads the signs of sums in English. */
const writeOutNumbers = (text: string) =>
  text
    .replace(/[12]\d{3}(?<!000)(?=年)/g, digitByDigit)
    .replace(/(\d+(?:\.\d+)?)%/g, '百分之$1')
    .replace(/(?<=\d)\.(\d+)/g, (_, decimals: string) => `点${digitByDigit(decimals)}`)
    .replace(new RegExp(`(?<![\\d点第])2(?=[${measureWords}])`, 'g'), '两')
    .replace(/(?<=\d ?)([+×÷=]|-(?=[\d +-]+=))/g, (sign) => signNames.get(sign)!)

/** Spells Han characters in pinyin with tone numbers. The neutral tone is 5 for espeak-ng. */
const spell = (han: string) => ` ${pinyin(han, { toneType: 'num', v: true }).replaceAll('0', '5')} `

/**
 * Returns a text as SSML for espeak-ng's Mandarin voice. espeak-ng knows one reading for each character, whatever the word,
 * so it is given pinyin; the widest pitch range makes the tones distinct.
 */
export const mandarinMarkup = (text: string) =>
  `<speak><prosody range="99">${writeOutNumbers(text)
    .replace(/[<>&]/g, ' ')
    .replace(/\p{sc=Han}+/gu, spell)}</prosody></speak>`
