import { customPinyin, pinyin } from 'pinyin-pro'
import { toned, withoutTone, writeOutLatin } from './writeOutLatin'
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

/** The dictionary lacks the neutral tone at the end of these words. */
const endingNeutrally =
  '明白 告诉 先生 学生 客气 眼睛 指甲 太阳 云彩 蘑菇 玻璃 窗户 下巴 知道 消息 打听 收拾 招呼 热闹 干净 清楚 舒服 厉害 麻烦 糊涂 快活 老实 骆驼 石榴 核桃 点心 早上 晚上 太太 脾气 福气 名字 意思 功夫 关系 事情 动静 商量 比方 猩猩 时候 地方 斧头 喷嚏 见识 谢谢 听听 说说 想想 试试 猜猜 读读 写写 找找 问问 尝尝'
customPinyin(
  Object.fromEntries(
    endingNeutrally.split(' ').map((word) => {
      const [first, last] = pinyin(word, { type: 'array' })
      return [word, `${first} ${withoutTone(last!)}`]
    }),
  ),
)

/** Characters whose reading follows from their neighbours, which no dictionary of words can tell. */
const readingsInContext: [place: RegExp, reading: string][] = [
  // 慢慢地走, 高兴地说
  [
    /(?<=\1(.)|[么兴声真心力细停讶急气过静速情敢豪奇奋快切步劲命忙柔齐惑然乐常慢好伤丽亮松怒确])地(?![方上下面里球板铁图点址带善])/g,
    'de5',
  ],
  // 跑得快
  [/(?<=[^我你他她它们获取难求赢夺心所不只非必应总还一二三四五六七八九])得(?![到意分以知奖病瓜])/g, 'de5'],
  // 我得走了
  [/(?<=[我你他她它们总还])得(?![到了意分奖])/g, 'dei3'],
  // 长得高, 长出叶子, 长了翅膀
  [/(?<![太很更真好多最越])长(?=[得出满高胖着]|了.)/g, 'zhang3'],
  // 种花, 种了一棵树
  [/(?<![一这那各几两多播某品])种(?=[了花菜草瓜豆满下])/g, 'zhong4'],
  // 鞋子
  [/(?<=[^王太天女男母父弟才分原电质莲瓜松棋精量光离粒孔孟老庄公游])子(?![女孙弹])/g, 'zi5'],
  // 应找回, 应付
  [/(?<![答反适响对供])应(?=[找付收还])/g, 'ying1'],
  // 老师教我们
  [/教(?=[我你他她它给])/g, 'jiao1'],
]

/** Spells Han characters in pinyin with tone numbers. The neutral tone is 5 for espeak-ng. */
function spell(han: string) {
  const syllables = pinyin(han, { type: 'array', toneType: 'num', v: true }).map((syllable) => syllable.replace('0', '5'))
  for (const [place, reading] of readingsInContext) for (const { index } of han.matchAll(place)) syllables[index] = reading
  return ` ${syllables.join(' ')} `
}

/** Matches pinyin with its tones, as marks or as numbers. */
const typedPinyin = `(?:[A-Za-z]*[${toned}][a-z${toned}]*|(?:[zcs]h|[b-df-hj-np-tw-z])?[aeiouüv]{1,3}(?:ng?|r)?[1-5](?!\\d))`
const word = `(?:\\d+(?:st|nd|rd|th)|(?!${typedPinyin})[A-Za-z]+(?:['’][A-Za-z]+)*)`
const between = `[ ,.;:!?'"-]+`
/** Matches English words, with the numbers among them. Those after single letters, as in "A. 3 B. 4", are not. */
const english = `(?:\\d+ +(?=[A-Za-z]{2}))?${word}(?:${between}(?:(?<!(?<![a-z'’])[A-Z]${between})\\d+${between})?${word})*(?: \\d+(?= *(?:$|[\\n,.!?、，。！？])))?`
const latin = new RegExp(`(?<typed>${typedPinyin})|${english}`, 'g')

/** Without blanks espeak-ng joins the syllables of "b-ā-bā". */
const spellAll = (part: string) => part.replace(/\p{sc=Han}+/gu, spell).replace(/-/g, ' ')

/** After words of another language, espeak-ng doesn't return to the voice that it was started with. */
const inMandarin = (part: string) =>
  /[\p{L}\p{N}]/u.test(part) ? `<voice xml:lang="cmn-latn-pinyin">${spellAll(part)}</voice>` : part

/** Wide spaces separate what stands side by side, and so does any space between sums. Beside signs and in gaps it doesn't. */
const columns =
  /(?<=[^\s+＋×÷－○>＞<＜(（_，。、：；！？,.:;!?-])(?! \S)[ 　\t]+(?=[^\s+＋×÷=＝－○>＞<＜)）_-])|(?<=\d[=＝]?) (?=\d+[+＋×÷=＝－>＞<＜-]\d)/g

/** Pinyin or a word with letters to be filled in, as in "h__ma 河马". The characters beside it say what it is. */
const incomplete = new RegExp(
  `(?<![a-z_${toned}]|[a-z] +)(?=[a-z${toned}]+_|_+[a-z${toned}])[a-z_${toned}]+(?=\\s*\\p{sc=Han})`,
  'giu',
)

/**
 * Returns a text as SSML for espeak-ng's Mandarin voice. espeak-ng knows one reading for each character, whatever the word,
 * so it is given pinyin; the widest pitch range makes the tones distinct. Words of other languages are left to a voice that can
 * read them, since the Mandarin one takes "he" and "name" for pinyin.
 */
export function mandarinMarkup(text: string, otherLanguage = 'en-gb', lesson = '') {
  // espeak-ng names other signs in English: "asterisk", "down arrow".
  const script = writeOutNumbers(writeOutLatin(text.replace(incomplete, '').replace(columns, '、'), lesson)).replace(
    /[\p{S}&*#@%\\]/gu,
    ' ',
  )
  const foreign = [...script.matchAll(latin)].filter(({ groups }) => !groups!.typed)
  let end = 0
  let spoken = ''
  for (const { 0: words, index } of foreign) {
    spoken += `${inMandarin(script.slice(end, index))}<voice xml:lang="${otherLanguage}">${words}</voice>`
    end = index + words.length
  }
  spoken += foreign.length ? inMandarin(script.slice(end)) : spellAll(script)
  return `<speak><prosody range="99">${spoken}</prosody></speak>`
}
