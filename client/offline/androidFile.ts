/** Reads a file that the Android app was opened with. It arrives in chunks: as text, or from older apps as bytes. */
export function readAndroidFile(path: string): Promise<Blob> {
  const app = window.AndroidInterface
  const callback = `fileReadCallback_${Date.now()}`
  const globals = window as unknown as Record<string, unknown>
  const chunks: BlobPart[] = []
  return new Promise<Blob>((resolve, reject) => {
    globals[callback] = (chunk: string | number[] | null, _total: number, _read: number, last: boolean, failure?: string) => {
      if (failure) return reject(new Error(failure))
      if (chunk) chunks.push(typeof chunk === 'string' ? chunk : new Uint8Array(chunk))
      if (last) resolve(new Blob(chunks))
    }
    if (app?.readFileStream) app.readFileStream(path, callback)
    else if (app?.readFile) app.readFile(path, callback, '')
    else reject(new Error('这台设备上的应用不能打开文件！'))
  }).finally(() => delete globals[callback])
}
