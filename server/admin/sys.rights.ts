import { sysNodes } from '../../records/sys'
import { rootOf } from '../db/folderTrees'
import type { Rights, Fixture } from '../testing/rights'

/** A folder in the owner's tree. */
const folder = ({ context, owner }: Fixture) => context.tables.syss.insert({ Pid: rootOf(context, owner.ID, 'Usertree'), Dir: 1 })

export default {
  //                   guest  student author    administrator
  'sys/getsyss':      ['no',  'own', 'family', 'all', (fixture) => ({ body: { id: folder(fixture) }, query: { includeparent: 1 } })],
  'sys/getsyss1':     ['no',  'no',  'no',     'all', ({ context }) => ({ body: { id: context.tables.syss.insert({ Pid: 9 }) && 9 } })],
  'sys/getvaluesyss': ['no',  'no',  'no',     'all', ({ context }) => ({ body: { id: context.tables.syss.insert({ Pid: sysNodes.speechKeys }) && sysNodes.speechKeys } })],
  'sys/getvoices':    ['no',  'all', 'all',    'all', ({ context }) => ({ body: { ids: `${context.tables.syss.insert({ Pid: 66 }) && 66}` } })],
  'sys/insertsys':    ['no',  'no',  'family', 'all', (fixture) => ({ body: { pid: folder(fixture), title: '春' } })],
  'sys/updatesys':    ['no',  'no',  'family', 'all', (fixture) => ({ query: { id0: folder(fixture) }, body: { title: '春' } })],
  'sys/deletesys':    ['no',  'no',  'family', 'all', (fixture) => ({ body: { id: folder(fixture) } })],
  'sys/deletesyss':   ['no',  'no',  'family', 'all', (fixture) => ({ body: [folder(fixture)] })],
} satisfies Rights
