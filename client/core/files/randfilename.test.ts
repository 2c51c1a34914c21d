import { expect, test, vi } from 'vitest'

vi.mock('../common', () => ({ common: { randstr: '17' } }))
vi.spyOn(Date, 'now').mockReturnValue(99)
const { randfilename, randfilename0 } = await import('./randfilename')

test.each([
  ['/Pictures/a.png', '/Pictures/a.png?17', '/Pictures/a.png?99'],
  ['data:image/png;base64,AA==', 'data:image/png;base64,AA==', 'data:image/png;base64,AA=='],
  ['blob:http://here/1', 'blob:http://here/1', 'blob:http://here/1'],
  ['', '', ''],
])('%s', (location, cached, fresh) => expect([randfilename(location), randfilename0(location)]).toEqual([cached, fresh]))
