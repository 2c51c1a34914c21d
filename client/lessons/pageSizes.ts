export interface Size {
  width: number
  height: number
}

/** The paper sizes to choose from, in portrait, in millimetres. */
export const papers: readonly (Size & { title: string })[] = [
  { title: 'A3', width: 297, height: 420 },
  { title: 'A4', width: 210, height: 297 },
  { title: 'B5', width: 176, height: 250 },
  { title: '16K大', width: 210, height: 285 },
  { title: '16K正', width: 185, height: 260 },
]

// These return the other side in a paper's proportions. Dividing last keeps halves exact: 62.5 becomes 63.
export const widthFor = (paper: Size, height: number) => Math.round((paper.width * height) / paper.height)
export const heightFor = (paper: Size, width: number) => Math.round((paper.height * width) / paper.width)
