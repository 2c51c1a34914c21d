const kai = "'LXGW WenKai GB Screen', 'Kaiti SC', KaiTi, serif"

/**
 * The fonts to choose from, by the name that records store. `family` lists the bundled font and those of devices;
 * `grid` is how far the dictionary's grid moves down to meet the characters, at a line height of 1.5: 200 is one character.
 */
export const fontFaces: Record<string, { family: string; grid: number }> = {
  缺省字体: { family: kai, grid: 49 },
  楷书: { family: kai, grid: 49 },
  宋体: { family: "'Songti SC', SimSun, 'Noto Serif CJK SC', serif", grid: 50 },
  黑体: { family: "'PingFang SC', 'Microsoft YaHei', SimHei, 'Noto Sans CJK SC', sans-serif", grid: 50 },
  仿宋: { family: `STFangsong, FangSong, ${kai}`, grid: 50 },
}

/**
 * Returns the CSS font family for a record's `Ffamily`. A name that is not in `fontFaces` is a font of some device, and others
 * show the bundled one.
 */
export const fontFamily = (name: string) => fontFaces[name || '缺省字体']?.family ?? `${name}, ${kai}`
