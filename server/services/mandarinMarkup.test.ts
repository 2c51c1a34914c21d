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
  ['10.5元，50%', '10 yuan2 5 jiao3 ， bai3 fen1 zhi1 50'],
  ['2026年，1000年', 'er4 ling2 er4 liu4 nian2 ，1000 nian2'],
  ['5-3+1=3', '5 jian3 3 jia1 1 deng3 yu2 3'],
  ['5－2＝3，3>2，1/2', '5 jian3 2 deng3 yu2 3，3 da4 yu2 2，2 fen1 zhi1 1'],
  ['3+( )=8，□里填＜', '3 jia1 ji3 deng3 yu2 8， fang1 kuang4 li3 tian2 xiao3 yu2'],
  ['(2+3)×4', '2 jia1 3 de5 he2 cheng2 4'],
  ['10、20、（ ）、__', '10、20、 ji3 、 ji3'],
  ['？只-2只=1只', 'ji3 zhi1 jian3 liang3 zhi1 deng3 yu2 yi4 zhi1'],
  ['有【（ ）】条腿', 'you3 ji3 tiao2 tui3'],
  ['一（ ）鱼，好吗？（ ）', 'yi4 shen2 me5 yu2 ， hao3 ma5 ？，'],
  ['13－5想，第3-5课', '13 jian3 5 xiang3 ， di4 3 dao4 5 ke4'],
  ['△○，第3行', 'san1 jiao3 xing2 、 yuan2 quan1 ， di4 san1 hang2'],
  ['○△○____，7○9，7○□', 'yuan2 quan1 、 san1 jiao3 xing2 、 yuan2 quan1 、 shen2 me5 ，7 yuan2 quan1 9，7 yuan2 quan1 ji3'],
  ['￥6.05，0.50元，6.5元＝', '6 yuan2 ling2 5 fen1 ，5 jiao3 ，6 dian3 wu3 yuan2 deng3 yu2'],
  ['1 m，一（个、件），应找回', 'yi4 mi3 ， yi2 ge4 、 jian4 )， ying1 zhao3 hui2'],
  ['3＋2＝　　10－4＝', '3 jia1 2 deng3 yu2 ji3 、10 jian3 4 deng3 yu2 ji3'],
  [
    '-5℃～8℃，( )cm²，60km/h',
    'ling2 xia4 5 she4 shi4 du4 dao4 8 she4 shi4 du4 ， ji3 ping2 fang1 li2 mi3 ，60 qian1 mi3 mei3 xiao3 shi2',
  ],
  [
    'π≈3，a≠½，3²≥√9，5‰',
    'pai4 yue1 deng3 yu2 3，[en-gb:a] bu4 deng3 yu2 2 fen1 zhi1 1，3 de5 ping2 fang1 da4 yu2 deng3 yu2 gen1 hao4 9， qian1 fen1 zhi1 5',
  ],
  ['🍎🍎，5颗★，★春天🌸*', 'ping2 guo3 、 ping2 guo3 ，5 ke1 wu3 jiao3 xing1 ， chun1 tian1'],
  ['鞋子，孔子，先生', 'xie2 zi5 ， kong3 zi3 ， xian1 sheng5'],
  ['hai2把伞，3～5岁，8:30', 'hai2 ba3 san3 ，3 dao4 5 sui4 ，8 dian3 30 fen1'],
  ['I have 2 cats. 我有2只猫。', '[en-gb:I have 2 cats]. wo3 you3 liang3 zhi1 mao1 。'],
  ['他说name和nǐ de', 'ta1 shuo1 [en-gb:name] he2 nǐ de5'],
  ['b p m f，zh、ü', 'bo1 po1 mo1 fo1，zhi1、ü1'],
  ['b-ā-bā，韵母a', 'bo1 ā bā， yun4 mu3 a1'],
  ['选a还是b', 'xuan3 [en-gb:a] hai2 shi4 [en-gb:b]'],
  ['ni hao 你好，小猫(xiao mao)', 'ni3 hao3 ， ni3 hao3 ， xiao3 mao1 (， xiao3 mao1 )'],
  ['ni hao，b-a-ba，he can run', 'ni1 hao1，bo1 a1 ba1，[en-gb:he can run]'],
  ["I'm Wu Yifan. péng you", "[en-gb:I'm] wu1 yi1 fan1. péng you5"],
  ['zhang 长，长(cháng)江', 'zhǎng， zhǎng ， cháng (cháng) jiang1'],
  ['Mr Li 李老师，h__ma 河马', '[en-gb:Mr] li3 ， li3 lao3 shi1 ， he2 ma3'],
  ['he [hi:] 他，cat /kæt/ n. 猫', '[en-gb:he] ta1 ，[en-gb:cat] mao1'],
  ['ten 10，Aa Bb，A. 3 B. 4', '[en-gb:ten]，10，[en-gb:A, B],，[en-gb:A], 3 [en-gb:B]. 4'],
  ['<audio src="a"/>', '[en-gb:audio src "a]"、'],
  ['b', 'bo1'],
  ['b', '[en-gb:b]', 'b bee 蜜蜂'],
])('%s', ([text, spoken, lesson]) => {
  const [, markup] = /^<speak><prosody[^>]*>(.*)<\/prosody><\/speak>$/.exec(mandarinMarkup(text!, undefined, lesson))!
  const voices = markup!.replace(/<voice xml:lang="([^"]+)">([^<]*)<\/voice>/g, (_, language, words) =>
    language === 'cmn-latn-pinyin' ? words : `[${language}:${words}]`,
  )
  expect(voices.replace(/ +/g, ' ').trim()).toBe(spoken)
})

test('a text that could be split in countless ways holds nobody up', () => {
  const start = performance.now()
  mandarinMarkup(`${'an'.repeat(50)}x`)
  expect(performance.now() - start).toBeLessThan(2000)
})
