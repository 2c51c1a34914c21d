import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The programs that the server runs, each with what doesn't work without it. */
const programs = {
  ffmpeg: '上传视频，转换音频、视频和字幕',
  ffprobe: '上传音频和视频',
  pdfinfo: '从 PDF 和 PPTX 导入课程',
  pdftoppm: '从 PDF 和 PPTX 导入课程',
  libreoffice: '从 PPTX 导入课程',
  'espeak-ng': '用本机音色合成语音',
}

const isInstalled = (program: string) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => ['', '.exe'].some((end) => existsSync(join(folder, program + end))))

/** Returns a line for each program that isn't installed. */
export const missingPrograms = () =>
  Object.entries(programs).flatMap(([program, use]) => (isInstalled(program) ? [] : `没有安装 ${program}：不能${use}。`))
