/** What the Android app offers to the page inside it; older ones lack some of it. */
export interface AndroidBridge {
  requestPermission?(kind: 'storage' | 'record_audio', callback: string): void
  saveFileFromBlob?(base64: string, name: string): void
  setScreenOrientation?(orient: number): void
  keepScreenOn?(on: boolean): void
}

/** The Android app's file transfer in chunks: for sharing a file, and for reading one that the app was opened with. */
export interface AndroidInterface {
  startFileWrite?(id: string, name: string): void
  writeFileChunk?(id: string, base64: string, last: boolean): void
  /** calls the global function `callback` with every piece of the unpacked text */
  readFileStream?(path: string, callback: string): void
  /** the form of older apps: passes the raw bytes, and reports progress to a second global function */
  readFile?(path: string, callback: string, progress: string): void
}

export interface DesktopShell {
  /** asks where to save, and returns the path of the saved file, or nothing when cancelled */
  saveFileWithDialog?(name: string, bytes: Uint8Array): Promise<string | undefined>
}

/** The bridges of the Android app and the desktop shell. A plain browser has none of them. */
declare global {
  interface Window {
    AndroidBridge?: AndroidBridge
    AndroidInterface?: AndroidInterface
    electronAPI?: DesktopShell
  }
}
