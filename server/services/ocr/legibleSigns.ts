/** Signs that look alike in handwriting: each of the first line stands for the one below it. */
const [signs, twins] = [
  '。“”‘’×−ɑɡ01ICOKPSUVWXZ黃說綠絕虛內別沒戶吳呂產溫強麼',
  `.""''x-agollcokpsuvwxz黄説緑絶虚内别没户吴吕産温强麽`,
]
const lookAlikes = new Map(Array.from(signs, (sign, index) => [sign, twins[index]!]))

/** The model overlooks most tone marks, and lacks some of the marked vowels altogether. */
const blanksAndTones = /[\s\u0300\u0301\u0304\u030c]/g

/** Returns the signs that can be told apart in a text. "？" and "?" are one, and so are "S" and "s". */
export const legibleSigns = (text: string) =>
  Array.from(text.normalize('NFKD').replace(blanksAndTones, '').normalize('NFC'), (sign) => lookAlikes.get(sign) ?? sign)
