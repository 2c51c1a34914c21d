/** The device around the page: the Android app and the desktop shell, each there or not. */
declare global {
  interface Window {
    AndroidBridge?: {
      requestPermission?(kind: 'storage' | 'record_audio', callback: string): void
      saveFileFromBlob?(base64: string, name: string): void
      setScreenOrientation?(orient: number): void
      keepScreenOn?(on: boolean): void
    }
    AndroidInterface?: {
      startFileWrite(id: string, name: string): void
      writeFileChunk(id: string, base64: string, last: boolean): void
    }
    /** answers the path where the file was saved, or nothing when cancelled */
    saveFileWithDialog?(name: string, bytes: Uint8Array): Promise<string | undefined>
  }
}
export type {}
