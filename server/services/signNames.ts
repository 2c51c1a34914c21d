/** What signs and pictures are called where the built-in voice reads them. By itself it skips them, or names them in English. */

export const signNames: Record<string, string> = {
  '+': '加',
  '×': '乘',
  '÷': '除以',
  '=': '等于',
  '>': '大于',
  '<': '小于',
  '≈': '约等于',
  '≠': '不等于',
  '≥': '大于等于',
  '≤': '小于等于',
}

/** What stands after a number */
export const unitNames: Record<string, string> = {
  mm: '毫米',
  cm: '厘米',
  dm: '分米',
  m: '米',
  km: '千米',
  g: '克',
  kg: '千克',
  ml: '毫升',
  l: '升',
  s: '秒',
  min: '分钟',
  h: '小时',
  '°c': '摄氏度',
  '°f': '华氏度',
  '°': '度',
}
export const powerNames: Record<string, string> = { '²': '平方', '³': '立方' }

export const otherNames: Record<string, string> = {
  π: '派',
  '∵': '因为',
  '∴': '所以',
  '√': '勾',
  '✓': '勾',
  '✔': '勾',
  '✗': '叉',
  '✘': '叉',
}

export const shapeNames: Record<string, string> = { '□': '方框', '○': '圆圈', '△': '三角形', '◇': '菱形' }

/** These are named only where they are counted or compared. Elsewhere they are ornaments. */
export const countedNames = Object.fromEntries(
  `☆五角星 ★五角星 ⭐星星 🌟星星 ●圆点 ■方块 ▲三角形 ◆菱形 ♥爱心 ❤爱心 ♡爱心 🌙月亮 ☀太阳 🌞太阳
  🍎苹果 🍏苹果 🍐梨 🍊橘子 🍋柠檬 🍌香蕉 🍉西瓜 🍇葡萄 🍓草莓 🍒樱桃 🍑桃子 🍍菠萝 🍅西红柿 🥕胡萝卜 🌽玉米 🍄蘑菇
  🥚鸡蛋 🍞面包 🍰蛋糕 🎂蛋糕 🍬糖果 🍭棒棒糖 🍦冰淇淋 🌸花 🌺花 🌷花 🌹花 🌻向日葵 🌳树 🌲树 🍁树叶 🍃树叶
  🐱猫 🐈猫 🐶狗 🐕狗 🐰兔子 🐇兔子 🐔鸡 🐤小鸡 🐥小鸡 🐣小鸡 🦆鸭子 🐦小鸟 🐟鱼 🐠鱼 🐸青蛙 🐵猴子 🐒猴子 🐼熊猫 🐻熊
  🐯老虎 🦁狮子 🐘大象 🐷猪 🐖猪 🐮牛 🐄牛 🐑羊 🐴马 🐎马 🐭老鼠 🐝蜜蜂 🦋蝴蝶 🐞瓢虫 🐜蚂蚁 🐢乌龟
  🎈气球 ⚽足球 🏀篮球 🚗汽车 🚌公共汽车 🚲自行车 🚀火箭 🏠房子 📖书 📚书 ✏铅笔 🖍蜡笔 🎁礼物 ☂雨伞 👧女孩 👦男孩`
    .split(/\s+/)
    .map((named) => [...named] as const)
    .map(([picture, ...name]) => [picture!, name.join('')]),
)
