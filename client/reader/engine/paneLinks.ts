import type { PaneName } from '../../core/common'

const panes: PaneName[] = ['mainwindow', 'mainwindow1', 'mainwindow2']

/**
 * Which pages the linked panes take when one pane turns to `page`. The digits of a link name its panes;
 * a 0 at the end means the same page, else each shows the page after the one before it.
 */
export function linkedPages(from: PaneName, page: number, split: number, splitlink: number): { pane: PaneName; page: number }[] {
  const count = [1, 2, 3, 2, 3][split] ?? 1
  const digits = [...String(splitlink)]
  const same = digits.at(-1) === '0'
  const linked = digits.filter((digit) => digit !== '0').map((digit) => panes[Number(digit) - 1]!)
  // Two panes know only the links of all.
  if (count === 1 || !linked.includes(from) || (count === 2 && linked.length !== 3)) return []
  const place = linked.indexOf(from)
  return linked
    .slice(0, count)
    .map((pane, i) => ({ pane, page: same ? page : page + i - place }))
    .filter(({ pane }) => pane !== from)
}
