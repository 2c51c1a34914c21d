/*
 * Stand-ins for what the Android app and the desktop shell offer to the page, for `page.addInitScript`. They note every call in
 * `bridgeCalls`. What a real one would refuse begins with '!' there.
 */

declare global {
  interface Window {
    bridgeCalls: unknown[][]
    /** what the app has saved, as base64 by file name */
    savedFiles: Record<string, string>
  }
}

interface AndroidApp {
  /** the texts of the files on the device, by path; null for one that never arrives */
  files?: Record<string, string | null>
  /** characters in each piece of a file */
  pieceLength?: number
  /** methods that this version of the app lacks */
  lacks?: string[]
}

/** An app that is strict about values, answers late, and calls back twice each time. */
export function androidApp({ files = {}, pieceLength = 50, lacks = [] }: AndroidApp) {
  type Method = (...values: never[]) => unknown
  const callBack = (name: string, ...values: unknown[]) => {
    for (let time = 0; time < 2; time++) {
      try {
        ;(window as unknown as Record<string, (...given: unknown[]) => void>)[name]!(...values)
      } catch (error) {
        window.bridgeCalls.push([`!${name}`, String(error)])
      }
    }
  }
  function strict(name: string, types: string, method: Method = () => undefined) {
    const call = (...values: never[]) => {
      const fits = values.map((value) => typeof value).join() === types
      window.bridgeCalls.push([fits ? name : `!${name}`, ...values])
      if (!fits) throw new Error(`Error invoking ${name}: Method not found`)
      return method(...values)
    }
    return lacks.includes(name) ? {} : { [name]: call }
  }

  window.bridgeCalls = []
  window.savedFiles = {}
  window.AndroidBridge = {
    ...strict('requestPermission', 'string,string', (_, callback: string) => setTimeout(callBack, 50, callback, 'true')),
    ...strict('saveFileFromBlob', 'string,string', (base64: string, name: string) => (window.savedFiles[name] = base64)),
    ...strict('setScreenOrientation', 'number'),
    ...strict('keepScreenOn', 'boolean'),
  }
  window.AndroidInterface = {
    ...strict('startFileWrite', 'string,string'),
    ...strict('writeFileChunk', 'string,string,boolean'),
    ...strict('readFileStream', 'string,string', (path: string, callback: string) => {
      const text = files[path]
      if (text === null) return
      if (text === undefined) throw new Error(`FileNotFoundException: ${path}`)
      const send = (from: number) => {
        const to = Math.min(text.length, from + pieceLength)
        callBack(callback, text.slice(from, to), text.length, to, to === text.length)
        if (to < text.length) setTimeout(send, 0, to)
      }
      setTimeout(send, 50, 0)
    }),
  }
  // A web view downloads nothing by itself, and refuses the clipboard.
  const click = HTMLAnchorElement.prototype.click
  HTMLAnchorElement.prototype.click = function (this: HTMLAnchorElement) {
    if (this.download) window.bridgeCalls.push(['!download', this.download])
    else click.call(this)
  }
  navigator.clipboard.writeText = () => Promise.reject(new DOMException('Write permission denied.', 'NotAllowedError'))
}
