import { customPinyin, pinyin } from 'pinyin-pro'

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
})

/** Characters whose reading follows from their neighbours, which no dictionary of words can tell. */
const readingsInContext: [place: RegExp, reading: string][] = [
  // 慢慢地走, 高兴地说
  [/(?<=\1(.)|[兴声真心力细停讶急气过静速情敢豪奇奋快切步劲命忙柔齐惑然乐])地(?![方上下面里球板铁图点址带善])/g, 'de5'],
  // 跑得快
  [/(?<=[^我你他她它们获取难求赢夺心所不只非必应总还])得(?![到意分以知奖病瓜])/g, 'de5'],
  // 我得走了
  [/(?<=[我你他她它们总还])得(?![到了意分奖])/g, 'dei3'],
  // 长得高, 长出叶子, 长了翅膀
  [/(?<![太很更真好多最越])长(?=[得出满高胖着]|了.)/g, 'zhang3'],
  // 种花, 种了一棵树
  [/(?<![一这那各几两多播某品])种(?=[了花菜草瓜豆满下])/g, 'zhong4'],
  // 老师教我们
  [/教(?=[我你他她它给])/g, 'jiao1'],
]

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
function spell(han: string) {
  const syllables = pinyin(han, { type: 'array', toneType: 'num', v: true }).map((syllable) => syllable.replace('0', '5'))
  for (const [place, reading] of readingsInContext) for (const { index } of han.matchAll(place)) syllables[index] = reading
  return ` ${syllables.join(' ')} `
}

/**
 * Returns a text as SSML for espeak-ng's Mandarin voice. espeak-ng knows one reading for each character, whatever the word,
 * so it is given pinyin; the widest pitch range makes the tones distinct.
 */
export const mandarinMarkup = (text: string) =>
  `<speak><prosody range="99">${writeOutNumbers(text)
    .replace(/[<>&]/g, ' ')
    .replace(/\p{sc=Han}+/gu, spell)}</prosody></speak>`
