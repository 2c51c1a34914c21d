import IconRestore from '~icons/ph/clock-counter-clockwise-duotone'
import IconUndo from '~icons/ph/arrow-u-up-left-duotone'
import IconCache from '~icons/ph/bookmark-simple-duotone'
import IconClear from '~icons/ph/broom-duotone'
import type { Drawing } from './drawing'

/** Returns the commands that both panels offer. */
export const bitmapCommands = (drawing: Drawing) => ({
  undo: { label: '撤销', icon: IconUndo, run: drawing.undoshouxie },
  clear: { label: '清空', icon: IconClear, run: drawing.handleReset },
  cache: { label: '缓存', icon: IconCache, run: drawing.cache },
  restore: { label: '恢复', icon: IconRestore, run: drawing.restoreDrawpic },
})
