import { afterAll, expect, test } from 'vitest'
import { startTestServer } from '../testing/testServer'

const { call, address, close } = await startTestServer()
afterAll(close)

const getBishun = (txt: string): Promise<{ txt: string; picfilename: string }[][]> =>
  call(undefined, 'pic/getbishun', { form: { txt } })
const get = (path: string) => fetch(new URL(path, address))

test('every line and character has its entry, and a picture where there are stroke data', async () => {
  const lines = await getBishun('人a\n\n\u3000𠮷')
  expect(lines.map((line) => line.map(Object.values))).toEqual([
    [
      ['人', '/strokes/4eba.svg'],
      ['a', ''],
    ],
    [],
    [
      ['\u3000', ''],
      ['𠮷', ''],
    ],
  ])
  expect((await (await get('/strokes/4eba.svg?1')).text()).match(/<polyline/g)).toHaveLength(2)
  expect(await (await get('/strokes/ARPHICPL.TXT')).text()).toContain('ARPHIC PUBLIC LICENSE')
  for (const name of ['61.svg', '..%2Fpackage.json', 'package.json']) expect((await get(`/strokes/${name}`)).status).toBe(404)
})

test('all characters of GB 2312 have a stroke order', async () => {
  const codes = Array.from({ length: 72 * 94 }, (_, i) => [0xb0 + Math.floor(i / 94), 0xa1 + (i % 94)]).flat()
  const [line] = await getBishun(new TextDecoder('gbk').decode(new Uint8Array(codes)))
  expect(line!.filter(({ picfilename }) => picfilename)).toHaveLength(6763)
})
