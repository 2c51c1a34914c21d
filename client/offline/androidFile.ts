import { maxSilence } from '../core/api/send'
import { appAnswer } from '../core/device/appAnswer'

type Piece = string | number[] | null

/** Reads a file that the Android app was opened with. It arrives in pieces: as text, or from older apps as bytes. */
export async function readAndroidFile(path: string): Promise<Blob> {
  const app = window.AndroidInterface
  if (!app?.readFileStream && !app?.readFile) throw new Error('这台设备上的应用不能打开文件！')
  const parts: Blob[] = []
  let [count, first, comesTwice] = [0, '', false]
  /** the first half of a character that lies on the edge of two pieces */
  let half = ''

  function add(piece: string | number[]) {
    // No lesson file begins with the same piece twice, so this app calls twice for every piece.
    if (++count === 1) first = String(piece)
    else if (count === 2) comesTwice = String(piece) === first
    if (comesTwice && count % 2 === 0) return
    if (typeof piece !== 'string') return parts.push(new Blob([new Uint8Array(piece)]))
    const text = half + piece
    half = /[\uD800-\uDBFF]$/.exec(text)?.[0] ?? ''
    parts.push(new Blob([text.slice(0, text.length - half.length)]))
  }
  function take(piece: Piece, _total: number, _read: number, isLast: boolean, failure?: string) {
    if (failure) throw new Error(failure)
    if (piece) add(piece)
    return isLast ? new Blob(parts) : undefined
  }
  const ask = (callback: string) =>
    app.readFileStream ? app.readFileStream(path, callback) : app.readFile!(path, callback, `fileProgress_${Date.now()}`)
  return appAnswer('fileReadCallback', ask, take, maxSilence.read)
}
