import type { House } from '../app'
import { type Asker, type Call, done, type Endpoints, members, refused, type Upload } from '../endpoint'
import { storeFiles } from './files'
import { kinds } from './kinds'
import { fillPictures, showFile } from './records'
import { idsOf, mayChange, newPicture, placeOf, targetsOf } from './whose'

/** Megabytes that everybody but administrators may upload in one file. */
const largest = 10

/** Why somebody's files are refused before anything is read from them. */
export function faultOf(user: Asker, files: readonly Upload[]): string | undefined {
  if (!files.length) return '未获取到文件！'
  const tooLarge = user.Role !== 1 && files.some((file) => file.size > largest * 2 ** 20)
  return tooLarge ? `上传文件大小不能超过${largest}M！` : undefined
}

/** The name that a file came with, without its extension: the title of what is made of it. */
export const titleOf = ({ name }: Upload) => name.replace(/^.*[\\/]/, '').replace(/\.[^.]*$/, '')

/** Files for new records and for those that have one. */
export function uploadEndpoints(house: House): Endpoints {
  const { store, tables } = house

  const replacing =
    (idsIn: (body: Call['body']) => number[], accepted?: readonly number[]) =>
    async ({ user, body, files }: Call) => {
      const targets = idsIn(body).filter((id) => tables.pictures.get(id))
      const fault = targets.length ? faultOf(user, files) : '没有找到图片！'
      if (fault) return refused(fault)
      if (!mayChange(house, 'picture', user, targets)) return refused('没有权限修改这张图片！')
      await fillPictures(house, targets, files[0]!.path, accepted)
      return done()
    }

  /** Every file becomes a record; with `replace` it takes the place of the one of the same name. */
  async function uploadPictures({ user, body, files }: Call) {
    const place = placeOf(house, user, body)
    const fault = place ? faultOf(user, files) : '没有权限上传到这里！'
    if (fault) return refused(fault)
    const stored = await storeFiles(
      house,
      files.map(({ path }) => path),
    )
    store.whole(() => {
      for (const [index, file] of stored.entries()) {
        const record = { ...place, Title: titleOf(files[index]!) }
        const same = Number(body.replace) === 1 ? tables.pictures.where(record)[0] : undefined
        showFile(house, [same?.ID ?? newPicture(house, user, record)], file)
      }
    })
    return done()
  }

  return {
    'pic/uploadpicture': { roles: members, answer: replacing((body) => targetsOf(house, idsOf(body.ids), body.islesson)) },
    'pic/uploadpictures': { roles: members, answer: uploadPictures },
    'pic/updatepic': { roles: members, answer: replacing((body) => idsOf(body.id), [kinds.picture]) },
  }
}
