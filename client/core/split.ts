/** The panes of the window, from the first, which is always there. */
export const paneNames = ['mainwindow', 'mainwindow1', 'mainwindow2'] as const

/** The ways to split the window, by the value of `common.split`. Panes that are not stacked stand side by side. */
export const splitLayouts = [
  { title: '不分屏', panes: 1, isStacked: false },
  { title: '横向双屏', panes: 2, isStacked: false },
  { title: '横向三屏', panes: 3, isStacked: false },
  { title: '纵向双屏', panes: 2, isStacked: true },
  { title: '纵向三屏', panes: 3, isStacked: true },
] as const

export const splitLayout = (split: number) => splitLayouts[split] ?? splitLayouts[0]
