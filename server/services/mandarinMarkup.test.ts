import { expect, test } from 'vitest'
import { mandarinMarkup } from './mandarinMarkup'

test.for([
  ['我长大了，要去银行。', 'wo3 zhang3 da4 le5 ， yao4 qu4 yin2 hang2 。'],
  ['音乐很长', 'yin1 yue4 hen3 chang2'],
  ['长成朋友', 'zhang3 cheng2 peng2 you5'],
  ['慢慢地走在草地上', 'man4 man4 de5 zou3 zai4 cao3 di4 shang4'],
  ['他跑得快，我得走了', 'ta1 pao3 de5 kuai4 ， wo3 dei3 zou3 le5'],
  ['长得高，尾巴长', 'zhang3 de5 gao1 ， wei3 ba5 chang2'],
  ['种花，这种花', 'zhong4 hua1 ， zhe4 zhong3 hua1'],
  ['老师教我数一数', 'lao3 shi1 jiao1 wo3 shu3 yi5 shu3'],
  ['女儿有20个', 'nv3 er2 you3 20 ge4'],
  ['2只，第2只', 'liang3 zhi1 ， di4 2 zhi1'],
  ['10.5元，50%', '10 dian3 wu3 yuan2 ， bai3 fen1 zhi1 50'],
  ['2026年，1000年', 'er4 ling2 er4 liu4 nian2 ，1000 nian2'],
  ['5-3+1=3', '5 jian3 3 jia1 1 deng3 yu2 3'],
  ['<audio src="a"/>', 'audio src="a"/'],
])('%s', ([text, spoken]) => {
  expect(/^<speak><prosody[^>]*>(.*)<\/prosody><\/speak>$/.exec(mandarinMarkup(text!))![1]!.trim()).toBe(spoken)
})
