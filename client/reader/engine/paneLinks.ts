import type { PaneName } from '../../core/common'
import { paneNames, splitLayout } from '../../core/split'

/**
 * Returns the pages that the linked panes show when one pane turns to `page`. The digits of `splitlink` name the panes; a
 * 0 at the end means that all show the same page, otherwise they show consecutive pages.
 */
export function linkedPages(from: PaneName, page: number, split: number, splitlink: number): { pane: PaneName; page: number }[] {
  const count = splitLayout(split).panes
  const digits = [...String(splitlink)]
  const same = digits.at(-1) === '0'
  const linked = digits.filter((digit) => digit !== '0').map((digit) => paneNames[Number(digit) - 1]!)
  // With two panes, only the settings that link all panes apply.
  if (count === 1 || !linked.includes(from) || (count === 2 && linked.length !== 3)) return []
  const position = linked.indexOf(from)
  return linked
    .slice(0, count)
    .map((pane, i) => ({ pane, page: same ? page : page + i - position }))
    .filter(({ pane }) => pane !== from)
}
