import { pictureFolders } from '../../../records/folders'
import type { Fixture, Rights } from '../../testing/rights'

/** The owner's record has no file, which is noticed only after the permission check. */
const edit = ({ context, owner }: Fixture, expectedRefusal = '没有找到图片/视频文件！') => ({
  form: { id: context.tables.pictures.insert({ Tid: pictureFolders.perlspictreeID, Cid: owner.ID }) },
  expectedRefusal,
})

export default {
  //                        guest  student author  administrator
  'pic/createpicture':     ['no',  'own',  'own',  'all', (fixture) => edit(fixture, '没有设置智能绘画服务，请联系管理员！')],
  'pic/compresspicture':   ['no',  'own',  'own',  'all', edit],
  'pic/compresspicture0':  ['no',  'own',  'own',  'all', edit],
  'pic/videocut':          ['no',  'own',  'own',  'all', edit],
  'pic/videotrans':        ['no',  'own',  'own',  'all', edit],
  'pic/addpictovideo':     ['no',  'own',  'own',  'all', edit],
  'pic/addvideotovideo':   ['no',  'own',  'own',  'all', edit],
} satisfies Rights
