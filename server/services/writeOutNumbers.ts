const digitNames = '零一二三四五六七八九'
const digitByDigit = (number: string) => number.replace(/\d/g, (digit) => digitNames[Number(digit)]!)
const measureWords = '个只条本张头匹把件双对位名朵棵颗粒块片座间辆艘架支枝根首句杯碗瓶盘次遍行天岁元人户倍'
/** What stands after a number, but may also begin a word. */
const units = `${measureWords}时点分秒角课页题组班月日号周厘`

const signNames: Record<string, string> = { '+': '加', '×': '乘', '÷': '除以', '=': '等于', '>': '大于', '<': '小于' }
const unitNames: Record<string, string> = { mm: '毫米', cm: '厘米', dm: '分米', m: '米', km: '千米', g: '克', kg: '千克' }
/** What a bracketed sum is called by its last operator of the lowest rank. */
const resultNames: Record<string, string> = { '+': '和', '-': '差', '×': '积', '÷': '商' }
const nameResult = (sum: string) => `${sum}的${resultNames[(/.*([+-])/.exec(sum) ?? /.*([×÷])/.exec(sum))![1]!]}`

const shapeNames: Record<string, string> = { '□': '方框', '○': '圆圈', '△': '三角形', '☆': '五角星' }

/** Matches brackets or a line to be filled in, also as exercises mark it: 【（ ）】. A line matches only as a whole, or many of them would take hours. */
const gap = '(?:【?\\( *\\)】?|(?<!_)__+(?!_))'
/** Gaps to be ticked, before a question or after a sentence, and those among English words. */
const silentGaps = new RegExp(
  `(?<=^|\\n)${gap}(?= *\\d+[.、])|(?<=[。！？.!?]["”]? *|[=<>] *\\d+ *)${gap}(?= *(?:$|\\n|\\d+[.、]))|(?<=[a-z] *)${gap}|${gap}(?= *[a-z])`,
  'gi',
)
/** What is to be filled in is "how many" in a sum, in a row of numbers, and before a measure word. */
const gapsAmongNumbers = new RegExp(
  `(?<=[○+×÷=<>多少第-] ?|[\\d□)_] ?[、，,] ?|\\d +\\d+ ?)(?:${gap}|□)(?![里中内])|(?:${gap}|□)(?=(?: ?${gap})* ?(?:[\\d○+×÷=<>${measureWords}点分角-]|时(?![候间]))|[、，,] ?\\d)`,
  'g',
)
const unknownNumbers = new RegExp(`(?<=[+×÷=<>-] ?)[?？]|(?<![\\p{L}\\d] ?)[?？](?= ?[+×÷=<>${measureWords}-])`, 'gu')

/** Writes out numbers and signs as people say them. By itself espeak-ng skips them, or reads them in English. */
export const writeOutNumbers = (text: string) =>
  text
    .replace(/[０-９Ａ-Ｚａ-ｚ＋－＝＜＞％．／（）＿￥　½¼¾]/g, (wide) => wide.normalize('NFKC'))
    .replace(/[①-⑳]/g, (circled) => `${circled.normalize('NFKC')}、`)
    .replace(/(?<=\d)[~～](?=\d)/g, '到')
    .replace(/[−–]/g, '-')
    // Telephone numbers
    .replace(/(?<![\d-])(?:1\d{10}|\d{3,4}-\d{7,8}|\d{4}-\d{4})(?![\d-]|[^\n]*=)/g, (digits) =>
      digitByDigit(digits).replace('-', '，'),
    )
    .replace(/¥ *(\d+(?:\.\d+)?)/g, '$1元')
    .replace(/(?<!\d)(\d{4})-0?(\d{1,2})-0?(\d{1,2})(?!\d)/g, '$1年$2月$3日')
    .replace(/[12]\d{3}(?<!000)(?=年)/g, digitByDigit)
    .replace(
      /(?<![\d:：])(\d{1,2})[:：](\d\d)(?![\d:：])/g,
      (_, hour, minute) => `${hour === '2' ? '两' : hour}点${minute === '00' ? '' : `${minute}分`}`,
    )
    .replace(/(?<=\d)[:：](?=\d)/g, '比')
    .replace(/(?<=\d ?)([cdk]?m|mm|k?g)(?![a-z])/gi, (unit) => unitNames[unit.toLowerCase()]!)
    .replace(/(\d+(?:\.\d+)?)%/g, '百分之$1')
    .replace(/(?<=\d)\.(\d+)/g, (_, decimals: string) => `点${digitByDigit(decimals)}`)
    .replace(/(?<![\d/])(\d+)[/⁄](\d+)(?![\d/])/g, '$2分之$1')
    .replace(new RegExp(`(?<![\\da-z点第])[12](?=[${measureWords}])`, 'g'), (digit) => (digit === '1' ? '一' : '两'))
    // The dictionary knows 三行, but not 3行.
    .replace(/(?<!\d)\d(?=行)/g, digitByDigit)
    .replace(silentGaps, '，')
    .replace(gapsAmongNumbers, '几')
    .replace(unknownNumbers, '几')
    .replace(/\( *\)(?=[里中内])/g, '括号')
    .replace(/__+(?=上[填写])/g, '横线')
    .replace(/\( *\)|__+/g, '什么')
    // Elsewhere a star is an ornament.
    .replace(/☆(?= ?[+×÷=<>☆○△-])|(?<=[+×÷=<>☆○△-] ?)☆/g, shapeNames['☆']!)
    .replace(/[□△]|(?<![一二三四五六七八九])○/g, (shape) => shapeNames[shape]!)
    .replace(/[√✓✔]/g, '勾')
    .replace(/[✗✘]|(?<=[画打][“"]?)×/g, '叉')
    // 3-5岁
    .replace(new RegExp(`(?<=[\\d点分])-(?=\\d+[${units}])`, 'g'), '到')
    .replace(/\(([\d几点 ]+(?:[+×÷-][\d几点 ]+)+)\)/g, (_, sum: string) => nameResult(sum))
    .replace(/(?<=[\d几和差积商一两] ?)-(?= ?[\d几一两])|(?<=\p{sc=Han} ?)-(?=[^=\n]*=)/gu, '减')
    .replace(/(?<![a-z]{2}|\/)[+×÷=<>](?![a-z]{2}|\/)/gi, (sign) => signNames[sign]!)
    .replace(/\//g, '、')
