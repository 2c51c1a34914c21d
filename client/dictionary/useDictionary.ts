import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { lesson as newLesson, type Lesson } from '../../records/lesson'
import { fontFamily } from '../../records/fonts'
import type { Picture } from '../../records/media'
import { getBishun, getGridPictures } from '../core/api/pic'
import { common } from '../core/common'
import { randfilename } from '../core/files/randfilename'
import { notifyError } from '../kit/messages'
import { windowSize } from '../kit/windowSize'
import { useFonts, withChosenFont } from '../play/chosenFont'
import { gridOffset } from './gridOffset'
import { rotate, withoutAnnotations } from './text'

/** Returns a cell's pixels at zoom 1: five fill the window's height, and in a narrow window four fill a line. */
const baseCell = ({ width, height, phone } = windowSize) => Math.min(height / 5, Math.floor((width - (phone ? 48 : 112)) / 4))

/** Returns the state that the dictionary screen shares with its writing dialog. Nothing of it is ever saved. */
export function useDictionary() {
  /** The dictionary on its own shows a blank lesson. */
  const pvData = shallowRef({ ...newLesson, Ffamily: '楷书' } as Lesson)
  const dictTxt = ref('')
  const lines = computed(() => dictTxt.value.split(/\r?\n/))

  const pvFont = useFonts()
  const Ffamily = computed({
    get: () => withChosenFont(pvData.value).Ffamily || '缺省字体',
    set(name) {
      pvData.value = { ...pvData.value, Ffamily: name }
      common.chosenFont = ''
    },
  })
  watch(
    [Ffamily, pvFont],
    () => {
      const font = pvFont.value.find(({ Vstring }) => Vstring === Ffamily.value)
      if (font) common.top0 = gridOffset(font.Vstring, font.Vinteger)
    },
    { immediate: true },
  )

  const bgpics = shallowRef<Picture[]>([])
  const gzFilename = ref('')
  getGridPictures().then(
    (pictures) => {
      bgpics.value = pictures
      gzFilename.value = pictures[0]?.Filename ?? ''
    },
    () => notifyError('查询图片失败！'),
  )

  /** The size of a cell in pixels, before rounding. */
  const unit = computed(() => baseCell() * common.scale)

  const dictTxtbs = shallowRef<Awaited<ReturnType<typeof getBishun>>>([])
  async function getStrokeOrder() {
    try {
      dictTxtbs.value = dictTxt.value ? await getBishun(lines.value.map(withoutAnnotations).join('\n')) : []
    } catch {
      notifyError('查询笔顺失败！')
    }
  }

  return reactive({
    pvData,
    dictTxt,
    lines,
    Ffamily,
    gzFilename,
    unit,
    dictTxtbs,
    fontOptions: computed(() => pvFont.value.map(({ Title, Vstring }) => ({ Title, value: Vstring }))),
    gridOptions: computed(() => bgpics.value.map(({ Title, Filename }) => ({ Title, value: Filename }))),
    /** The CSS variables from which the screen and the dialog draw their cells. */
    cellStyle: computed(() => ({
      '--cell': `${Math.round(unit.value)}px`,
      '--face': fontFamily(Ffamily.value),
      '--grid': gzFilename.value ? `url("${randfilename(gzFilename.value)}")` : 'none',
      '--grid-offset': common.top0 / 200,
    })),
    getStrokeOrder,
    rotateLines(step: 1 | -1) {
      dictTxt.value = rotate(lines.value, step).join('\n')
      dictTxtbs.value = rotate(dictTxtbs.value, step)
    },
  })
}
export type Dictionary = ReturnType<typeof useDictionary>
