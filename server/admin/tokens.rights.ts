import type { Rights } from '../testing/rights'

const notSetUp = () => ({ expectedRefusal: '该服务没有设置 tokenurl！' })

export default {
  //                    guest student author administrator
  'sys/getaudiotoken': ['no', 'no',   'no',  'all', notSetUp],
  'sys/getocrtoken':   ['no', 'no',   'no',  'all', notSetUp],
  'sys/getvilgtoken':  ['no', 'no',   'no',  'all', notSetUp],
} satisfies Rights
