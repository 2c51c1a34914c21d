/** What the Android app offers to the page inside it; older ones lack some of it. */
export interface AndroidBridge {
  requestPermission?(kind: 'storage' | 'record_audio', callback: string): void
  saveFileFromBlob?(base64: string, name: string): void
  setScreenOrientation?(orient: number): void
  keepScreenOn?(on: boolean): void
}

/** How the Android app takes a file to share, and hands over one that it was opened with: piece by piece. */
export interface AndroidInterface {
  startFileWrite(id: string, name: string): void
  writeFileChunk(id: string, base64: string, last: boolean): void
  /** calls the global function `callback` with every piece of the unpacked text */
  readFileStream?(path: string, callback: string): void
  /** how older apps did: with the bytes as they are, and with its progress to another function */
  readFile?(path: string, callback: string, progress: string): void
}

/** The device around the page: the Android app and the desktop shell, each there or not. */
declare global {
  interface Window {
    AndroidBridge?: AndroidBridge
    AndroidInterface?: AndroidInterface
    /** answers the path where the file was saved, or nothing when cancelled */
    saveFileWithDialog?(name: string, bytes: Uint8Array): Promise<string | undefined>
  }
}
