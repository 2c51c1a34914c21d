import { watch } from 'vue'
import type { Audio, Picture } from '../../../records/media'
import { getAudios, getPictures } from '../../core/api/pic'
import { refreshBackgrounds } from '../../core/backgrounds'
import { common } from '../../core/common'
import { type List, useList } from '../../kit/list'
import { notifyError } from '../../kit/messages'

export const pageSizes = [3, 10, 20, 50, 100]

/** Returns what to show in place of an empty list's tiles. */
export const emptyText = ({ state }: Pick<List, 'state'>, advice: string) =>
  ({ loading: '正在读取……', failed: '没有读取成功，请关闭后重新打开。', loaded: advice })[state]

function useLoadedList<R extends Picture | Audio>(load: () => Promise<R[]>, failure: string) {
  const list = useList<R, object>({ filter: {}, load })
  watch(
    () => list.state,
    (state) => state === 'failed' && notifyError(failure),
  )
  void list.load()
  return list
}

/** Loads the user's background pictures, the system's among them, and his music. The two lists share one page size. */
export function useOwnMedia() {
  const pictures = useLoadedList(() => getPictures({ userid: common.userID }), '查询图片失败！')
  const music = useLoadedList(() => getAudios(common.userID), '查询音乐失败！')
  watch(() => pictures.pvData, refreshBackgrounds)
  for (const list of [pictures, music])
    watch(
      () => list.pagesize,
      (size) => (pictures.pagesize = music.pagesize = size),
    )
  return { pictures, music }
}
