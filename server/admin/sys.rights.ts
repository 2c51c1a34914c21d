import { sysNodes } from '../../records/sys'
import { rootOf } from '../access/folders'
import type { Rights, Fixture } from '../testing/rights'

/** A folder in the owner's tree. */
const folder = ({ context, owner }: Fixture) => context.tables.syss.insert({ pid: rootOf(context, owner.ID, 'Usertree'), dir: 1 })

export default {
  //                   guest  student author    administrator
  'sys/getsyss':      ['no',  'own', 'family', 'all', (scene) => ({ body: { id: folder(scene) }, query: { includeparent: 1 } })],
  'sys/getsyss1':     ['no',  'no',  'no',     'all', ({ context }) => ({ body: { id: context.tables.syss.insert({ pid: 9 }) && 9 } })],
  'sys/getvaluesyss': ['no',  'no',  'no',     'all', ({ context }) => ({ body: { id: context.tables.syss.insert({ pid: sysNodes.speechKeys }) && sysNodes.speechKeys } })],
  'sys/getvoices':    ['no',  'all', 'all',    'all', ({ context }) => ({ body: { ids: `${context.tables.syss.insert({ pid: 66 }) && 66}` } })],
  'sys/insertsys':    ['no',  'no',  'family', 'all', (scene) => ({ body: { pid: folder(scene), title: '春' } })],
  'sys/updatesys':    ['no',  'no',  'family', 'all', (scene) => ({ query: { id0: folder(scene) }, body: { title: '春' } })],
  'sys/deletesys':    ['no',  'no',  'family', 'all', (scene) => ({ body: { id: folder(scene) } })],
  'sys/deletesyss':   ['no',  'no',  'family', 'all', (scene) => ({ body: [folder(scene)] })],
} satisfies Rights
