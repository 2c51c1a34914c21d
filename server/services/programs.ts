import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The programs that the server runs, each with what doesn't work without it. */
export const programs: Record<string, string> = {
  ffmpeg: '上传视频，转换音频、视频和字幕',
  ffprobe: '上传音频和视频',
  pdfinfo: '从 PDF 和 PPTX 导入课程',
  pdftoppm: '从 PDF 和 PPTX 导入课程',
  libreoffice: '从 PPTX 导入课程',
  'espeak-ng': '用本机音色合成语音',
}

const isInstalled = (program: string) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => ['', '.exe'].some((end) => existsSync(join(folder, program + end))))

/** Returns the path of a file of the speech model, which `SPEECH_MODEL` may name. */
export const speechModelFile = (name: 'model.int8.onnx' | 'tokens.txt') => join(process.env.SPEECH_MODEL ?? '', name)

/** Returns a line for each program that isn't installed, and for a speech model that isn't there. */
export function missingParts(): string[] {
  const missing = Object.entries(programs).filter(([program]) => !isInstalled(program))
  const modelFiles = process.env.SPEECH_MODEL ? (['model.int8.onnx', 'tokens.txt'] as const).map(speechModelFile) : []
  return [
    ...missing.map(([program, use]) => `没有安装 ${program}：不能${use}。`),
    ...modelFiles.filter((file) => !existsSync(file)).map((file) => `没有找到 ${file}（SPEECH_MODEL）：不能识别语音。`),
  ]
}
