import { sysNodes } from '../records/sys'
import { rootOf } from './folders'
import type { Rights, Scene } from './rights'

/** A folder in the owner's tree. */
const folder = ({ house, owner }: Scene) => house.tables.syss.insert({ pid: rootOf(house, owner.ID, 'Usertree'), dir: 1 })

export default {
  //                   guest  student author    administrator
  'sys/getsyss':      ['no',  'own', 'family', 'all', (scene) => ({ body: { id: folder(scene) }, query: { includeparent: 1 } })],
  'sys/getsyss1':     ['no',  'no',  'no',     'all', ({ house }) => ({ body: { id: house.tables.syss.insert({ pid: 9 }) && 9 } })],
  'sys/getvaluesyss': ['no',  'no',  'no',     'all', ({ house }) => ({ body: { id: house.tables.syss.insert({ pid: sysNodes.speechKeys }) && sysNodes.speechKeys } })],
  'sys/getvoices':    ['no',  'all', 'all',    'all', ({ house }) => ({ body: { ids: `${house.tables.syss.insert({ pid: 66 }) && 66}` } })],
  'sys/insertsys':    ['no',  'no',  'family', 'all', (scene) => ({ body: { pid: folder(scene), title: '春' } })],
  'sys/updatesys':    ['no',  'no',  'family', 'all', (scene) => ({ query: { id0: folder(scene) }, body: { title: '春' } })],
  'sys/deletesys':    ['no',  'no',  'family', 'all', (scene) => ({ body: { id: folder(scene) } })],
  'sys/deletesyss':   ['no',  'no',  'family', 'all', (scene) => ({ body: [folder(scene)] })],
} satisfies Rights
