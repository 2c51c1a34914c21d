import { workerProcess } from './workerProcess'

const read = workerProcess<{ picture: Buffer }, string[]>(
  new URL('./ocr/worker.ts', import.meta.url),
  60,
  '服务器的文字识别程序无法运行，请联系管理员！',
)

/** Returns the lines of handwriting or print in a PNG picture. It runs on the server itself and costs no quota. */
export const recogniseText = (picture: Buffer) => read({ picture })
