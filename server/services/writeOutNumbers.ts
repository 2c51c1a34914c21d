import { countedNames, otherNames, powerNames, shapeNames, signNames, unitNames } from './signNames'

const digitNames = '零一二三四五六七八九'
const digitByDigit = (number: string) => number.replace(/\d/g, (digit) => digitNames[Number(digit)]!)
const measureWordsOfThings = '个只条本张头匹把件双对位名朵棵颗粒块片座间辆艘架支枝根首句杯碗瓶盘'
const measureWords = `${measureWordsOfThings}次遍行天岁元人户倍`
/** What stands after a number, but may also begin a word. */
const afterNumbers = `${measureWords}时点分秒角课页题组班月日号周厘`

/** What a bracketed sum is called by its last operator of the lowest rank. */
const resultNames: Record<string, string> = { '+': '和', '-': '差', '×': '积', '÷': '商' }
const nameResult = (sum: string) => `${sum}的${resultNames[(/.*([+-])/.exec(sum) ?? /.*([×÷])/.exec(sum))![1]!]}`

/** the signs of sums, as part of a character class */
const signs = Object.keys(signNames).join('')
const anyOf = (names: Record<string, string>) => new RegExp(Object.keys(names).join('|'), 'gu')

/** Matches brackets or a line to be filled in, also as exercises mark it: 【（ ）】. A line matches only as a whole, or many of them would take hours. */
const gap = '(?:【?\\( *\\)】?|(?<!_)__+(?!_))'
/** Gaps to be ticked, before a question or after a sentence, and those among English words. */
const silentGaps = new RegExp(
  `(?<=^|\\n)${gap}(?= *\\d+[.、])|(?<=[。！？.!?]["”]? *|[${signs}] *\\d+ *)${gap}(?= *(?:$|\\n|\\d+[.、]))|(?<=[a-z] *)${gap}|${gap}(?= *[a-z])`,
  'gi',
)
/** What is to be filled in is "how many" in a sum, in a row of numbers, and before a measure word. */
const gapsAmongNumbers = new RegExp(
  `(?<=[○${signs}多少第-] ?|[\\d□)_] ?[、，,] ?|\\d +\\d+ ?)(?:${gap}|□)(?![里中内])|(?:${gap}|□)(?=(?: ?${gap})* ?(?:[\\d○${signs}${measureWords}点分角-]|时(?![候间])|[毫厘千]?米(?!饭)|千?克|毫?升|[平立]方|摄氏)|[、，,] ?\\d)`,
  'g',
)
/** What follows a number, such as "cm", "m²" and "km/h", also where the number is to be filled in. */
const units = new RegExp(`(?<=(?:\\d|${gap}|□|\\d元/) ?)(°?[a-z]{1,3}|°)([²³23]?)(?:/([a-z]{1,3}))?(?![a-z\\d])`, 'gi')
const nameUnit = (written: string, unit: string, power: string, per = '') => {
  const [name, perName] = [unit, per].map((letters) => unitNames[letters.toLowerCase()])
  if (!name || (per && !perName)) return written
  return `${powerNames[power] ?? ''}${name}${per && `每${perName}`}`
}

const pictures = Object.keys(countedNames).join('')
const shapes = Object.keys(shapeNames).join('')
const inRow = `[${signs}${shapes}${pictures}-]`
/** Matches shapes side by side, with the gap for the next one. Boxes alone are places for digits, and beside numbers a shape is one. */
const shapesInRow = new RegExp(
  `(?<!(?:\\d|${inRow}) ?)(?=[□ ]*[^□ ])[${shapes}${pictures}](?: ?[${shapes}${pictures}])+(?! ?(?:\\d|${inRow}))(?: ?${gap})?`,
  'gu',
)
const nameShapes = (row: string) =>
  [...row.replace(/ /g, '')]
    .map((shape) => shapeNames[shape] ?? countedNames[shape])
    .filter(Boolean)
    .join('、') + (/[_)]/.test(row) ? '、什么' : '')
const countedPictures = new RegExp(
  `(?<=(?:[${measureWordsOfThings}]|${inRow}) ?)[${pictures}]|[${pictures}](?= ?${inRow})|(?<=^\\s*)[${pictures}](?=\\s*$)`,
  'gu',
)
const unknownNumbers = new RegExp(`(?<=[${signs}-] ?)[?？]|(?<![\\p{L}\\d] ?)[?？](?= ?[${signs}${measureWords}-])`, 'gu')

/** What a 1 before it is spoken like 一 for, with its tone changed */
const unitsAfterOne = '(?:[毫厘分千]?米(?!饭)|公里|千?克|毫?升(?!旗)|斤|秒|角|分钟|小时(?!候))'

/** Says a price as people do: 6.05元 is 六元零五分. In sums it stays a decimal, which children may have to convert. */
const prices = /(?<![\d.=] ?)(\d+)\.(\d)(\d?)元(?! ?=)/g
const namePrice = (_: string, yuan: string, jiao: string, fen: string) => {
  const parts = [
    Number(yuan) && `${yuan}元`,
    Number(jiao) ? `${jiao}角` : Number(yuan) && Number(fen) && '零',
    Number(fen) && `${fen}分`,
  ]
  return parts.filter(Boolean).join('') || '0元'
}

/** Writes out numbers and signs as people say them. By itself espeak-ng skips them, or reads them in English. */
export const writeOutNumbers = (text: string) =>
  text
    .replace(/\uFE0F/g, '')
    .replace(/[０-９Ａ-Ｚａ-ｚ＋－＝＜＞％．／（）＿￥　½¼¾℃℉㎜㎝㎞㎏㎡⑴-⒇]/g, (wide) => wide.normalize('NFKC'))
    .replace(/[①-⑳]/g, (circled) => `${circled.normalize('NFKC')}、`)
    .replace(/(?<=\d[^\s\d]{0,2})[~～](?=-?\d)/g, '到')
    .replace(/[−–]/g, '-')
    .replace(shapesInRow, nameShapes)
    // Telephone numbers
    .replace(/(?<![\d-])(?:1\d{10}|\d{3,4}-\d{7,8}|\d{4}-\d{4})(?![\d-]|[^\n]*=)/g, (digits) =>
      digitByDigit(digits).replace('-', '，'),
    )
    .replace(/¥ *(\d+(?:\.\d+)?)元?/g, '$1元')
    .replace(/(?<!\d)(\d{4})-0?(\d{1,2})-0?(\d{1,2})(?!\d)/g, '$1年$2月$3日')
    .replace(/[12]\d{3}(?<!000)(?=年)/g, digitByDigit)
    .replace(
      /(?<![\d:：])(\d{1,2})[:：](\d\d)(?![\d:：])/g,
      (_, hour, minute) => `${hour === '2' ? '两' : hour}点${minute === '00' ? '' : `${minute}分`}`,
    )
    .replace(/(?<=\d)[:：](?=\d)/g, '比')
    .replace(/(?<![\d)] ?)-(?=\d+ ?°)/g, '零下')
    .replace(units, nameUnit)
    .replace(/[²³]/g, (power) => `的${powerNames[power]}`)
    .replace(/(\d+(?:\.\d+)?)([%‰])/g, (_, number, sign) => `${sign === '%' ? '百' : '千'}分之${number}`)
    .replace(prices, namePrice)
    .replace(/(?<=\d)\.(\d+)/g, (_, decimals: string) => `点${digitByDigit(decimals)}`)
    .replace(/(?<![\d/])(\d+)[/⁄](\d+)(?![\d/])/g, '$2分之$1')
    .replace(new RegExp(`(?<![\\da-z点第])[12](?=[${measureWords}])`, 'g'), (digit) => (digit === '1' ? '一' : '两'))
    .replace(new RegExp(`(?<![\\da-z点第])1 ?(?=${unitsAfterOne})`, 'g'), '一')
    // 一（个、件）
    .replace(new RegExp(`(?<=一)\\((?=[${measureWords}])`, 'g'), '')
    // The dictionary knows 三行, but not 3行.
    .replace(/(?<!\d)\d(?=行)/g, digitByDigit)
    // 3+2=
    .replace(/(?<=[\d□)] ?)=(?= *(?:$|[\n、]))/g, '=几')
    .replace(silentGaps, '，')
    .replace(gapsAmongNumbers, '几')
    .replace(unknownNumbers, '几')
    .replace(/\( *\)(?=[里中内])/g, '括号')
    .replace(/__+(?=上[填写])/g, '横线')
    .replace(/\( *\)|__+/g, '什么')
    .replace(countedPictures, (picture) => countedNames[picture]!)
    .replace(/[□△◇]|(?<![一二三四五六七八九])○/g, (shape) => shapeNames[shape]!)
    .replace(/√(?=\d)/g, '根号')
    .replace(/(?<=[画打][“"]?|\( *)×(?! *\d)/g, '叉')
    .replace(anyOf(otherNames), (sign) => otherNames[sign]!)
    // 3-5岁
    .replace(new RegExp(`(?<=[\\d点分])-(?=\\d+[${afterNumbers}])`, 'g'), '到')
    .replace(/\(([\d几点 ]+(?:[+×÷-][\d几点 ]+)+)\)/g, (_, sum: string) => nameResult(sum))
    .replace(/(?<=[\d几和差积商一两] ?)-(?= ?[\d几一两])|(?<=\p{sc=Han} ?)-(?=[^=\n]*=)/gu, '减')
    .replace(/(?<![a-z]{2}|\/)[+×÷=<>≈≠≥≤](?![a-z]{2}|\/)/gi, (sign) => signNames[sign]!)
    .replace(new RegExp(`(?<=[元角分米克升])/(?=[${measureWords}斤千克米时分秒])`, 'g'), '每')
    .replace(/\//g, '、')
