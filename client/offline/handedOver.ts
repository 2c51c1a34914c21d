/** A file that the Android app was opened with. It comes in pieces: as its text, or from older apps as its bytes. */
export function readHandedOver(path: string): Promise<Blob> {
  const app = window.AndroidInterface
  const callback = `fileReadCallback_${Date.now()}`
  const answers = window as unknown as Record<string, unknown>
  const pieces: BlobPart[] = []
  return new Promise<Blob>((resolve, reject) => {
    answers[callback] = (piece: string | number[] | null, _total: number, _read: number, last: boolean, failure?: string) => {
      if (failure) return reject(new Error(failure))
      if (piece) pieces.push(typeof piece === 'string' ? piece : new Uint8Array(piece))
      if (last) resolve(new Blob(pieces))
    }
    if (app?.readFileStream) app.readFileStream(path, callback)
    else if (app?.readFile) app.readFile(path, callback, '')
    else reject(new Error('这台设备上的应用不能打开文件！'))
  }).finally(() => delete answers[callback])
}
