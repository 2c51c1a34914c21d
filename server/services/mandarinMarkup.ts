import { customPinyin, pinyin } from 'pinyin-pro'
import { toned, writeOutLatin } from './writeOutLatin'
import { writeOutNumbers } from './writeOutNumbers'

// The dictionary misreads these words of children's books, or lacks their neutral tone.
customPinyin({
  长成: 'zhǎng chéng',
  朋友: 'péng you',
  看看: 'kàn kan',
  月亮: 'yuè liang',
  星星: 'xīng xing',
  东西: 'dōng xi',
  故事: 'gù shi',
  葡萄: 'pú tao',
  舍不得: 'shě bu de',
  教书: 'jiāo shū',
  背着: 'bēi zhe',
  背着手: 'bèi zhe shǒu',
  背书包: 'bēi shū bāo',
  盛饭: 'chéng fàn',
  数一数: 'shǔ yi shǔ',
  数数: 'shǔ shù',
  数到: 'shǔ dào',
  数不清: 'shǔ bu qīng',
  钻出: 'zuān chū',
  钻进: 'zuān jìn',
  倒水: 'dào shuǐ',
  倒茶: 'dào chá',
  还给: 'huán gěi',
  还书: 'huán shū',
  的差: 'de chā',
  相差: 'xiāng chā',
  每空: 'měi kòng',
  个地数: 'gè de shǔ',
  嗨: 'hāi',
})

/** Characters whose reading follows from their neighbours, which no dictionary of words can tell. */
const readingsInContext: [place: RegExp, reading: string][] = [
  // 慢慢地走, 高兴地说
  [/(?<=\1(.)|[么兴声真心力细停讶急气过静速情敢豪奇奋快切步劲命忙柔齐惑然乐])地(?![方上下面里球板铁图点址带善])/g, 'de5'],
  // 跑得快
  [/(?<=[^我你他她它们获取难求赢夺心所不只非必应总还一二三四五六七八九])得(?![到意分以知奖病瓜])/g, 'de5'],
  // 我得走了
  [/(?<=[我你他她它们总还])得(?![到了意分奖])/g, 'dei3'],
  // 长得高, 长出叶子, 长了翅膀
  [/(?<![太很更真好多最越])长(?=[得出满高胖着]|了.)/g, 'zhang3'],
  // 种花, 种了一棵树
  [/(?<![一这那各几两多播某品])种(?=[了花菜草瓜豆满下])/g, 'zhong4'],
  // 老师教我们
  [/教(?=[我你他她它给])/g, 'jiao1'],
]

/** Spells Han characters in pinyin with tone numbers. The neutral tone is 5 for espeak-ng. */
function spell(han: string) {
  const syllables = pinyin(han, { type: 'array', toneType: 'num', v: true }).map((syllable) => syllable.replace('0', '5'))
  for (const [place, reading] of readingsInContext) for (const { index } of han.matchAll(place)) syllables[index] = reading
  return ` ${syllables.join(' ')} `
}

/** Matches pinyin with its tones, as marks or as numbers, and the toneless syllables that may follow it. */
const typedPinyin = `(?:[A-Za-z]*[${toned}][a-z${toned}]*|(?:[zcs]h|[b-df-hj-np-tw-z])?[aeiouüv]{1,3}(?:ng?|r)?[1-5](?!\\d))(?: (?:de|le|ma|ne|ba|a|ya|zi|men|tou|me)(?![a-z${toned}\\d]))*`
const word = `(?:\\d+(?:st|nd|rd|th)|[A-Za-z]+(?:['’][A-Za-z]+)*)`
const between = `[ ,.;:!?'"-]+`
/** Matches English words, with the numbers among them. Those after single letters, as in "A. 3 B. 4", are not. */
const english = `(?:\\d+ +(?=[A-Za-z]{2}))?${word}(?:${between}(?:(?<!(?<![a-z'’])[A-Z]${between})\\d+${between})?${word})*(?: \\d+(?= *(?:$|[\\n,.!?，。！？])))?`
const latin = new RegExp(`(?<typed>${typedPinyin})|${english}`, 'g')

/** After words of another language, espeak-ng doesn't return to the voice that it was started with. */
const inMandarin = (part: string) =>
  /[\p{L}\p{N}]/u.test(part) ? `<voice xml:lang="cmn-latn-pinyin">${part.replace(/\p{sc=Han}+/gu, spell)}</voice>` : part

/**
 * Returns a text as SSML for espeak-ng's Mandarin voice. espeak-ng knows one reading for each character, whatever the word,
 * so it is given pinyin; the widest pitch range makes the tones distinct. Words of other languages are left to a voice that can
 * read them, since the Mandarin one takes "he" and "name" for pinyin.
 */
export function mandarinMarkup(text: string, otherLanguage = 'en-gb') {
  const script = writeOutNumbers(writeOutLatin(text)).replace(/[<>&]/g, ' ')
  const foreign = [...script.matchAll(latin)].filter(({ groups }) => !groups!.typed)
  let end = 0
  let spoken = ''
  for (const { 0: words, index } of foreign) {
    spoken += `${inMandarin(script.slice(end, index))}<voice xml:lang="${otherLanguage}">${words}</voice>`
    end = index + words.length
  }
  spoken += foreign.length ? inMandarin(script.slice(end)) : script.replace(/\p{sc=Han}+/gu, spell)
  return `<speak><prosody range="99">${spoken}</prosody></speak>`
}
