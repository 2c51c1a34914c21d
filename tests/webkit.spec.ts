/*
 * Starts a virtual display and a WebKit driver on it, and lends the browser session to the test as
 * a fixture that also ends them. The walk reads a lesson with sound, opens a photo and a PDF as
 * lessons, draws, and reloads while the drawing is unsaved. Nearly every step goes through
 * `until`, which repeats a script in the page until it returns something truthy, and otherwise
 * fails with a message that names the step. Such scripts are sent as text, so values from outside
 * must be passed as arguments.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { Builder, By, Capabilities, type WebDriver, type WebElement } from 'selenium-webdriver'
import { chinesePdf, plainPng } from './actions'
import { createLesson, element, lessonPage, sound } from './reader/lessons'
import { test as base, expect } from './start'

/*
 * One walk in WebKit, the engine of Safari and of every browser on an iPad. Debian has it with a driver, which wants a display.
 */

/** Room for a machine that is busy with other things. */
const patienceMs = 60_000

async function freePort() {
  // Port 0 lets the system choose a free port.
  const probe = createServer().listen(0, '127.0.0.1')
  await once(probe, 'listening')
  const { port } = probe.address() as AddressInfo
  // The port has to be released before the driver can listen on it.
  await new Promise((resolve) => probe.close(resolve))
  return port
}

const test = base.extend<{ webkit: WebDriver }>({
  // oxlint-disable-next-line no-empty-pattern -- how Playwright is told that a fixture needs no other
  webkit: async ({}, use) => {
    // With `-displayfd 1`, Xvfb picks a free display number itself and writes it to its standard
    // output once it is ready, so other displays are not in the way.
    const display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1180x820x24'], { stdio: ['ignore', 'pipe', 'ignore'] })
    const [number] = await once(display.stdout, 'data')
    const port = await freePort()
    // The number comes with a line break, which has to go: "5\n" becomes ":5".
    const env = { ...process.env, DISPLAY: `:${String(number).trim()}` }
    const driver = spawn('WebKitWebDriver', [`--port=${port}`], { stdio: 'ignore', env })
    try {
      const address = `http://127.0.0.1:${port}`
      // While the driver is starting, the connection is refused. That becomes undefined, and the
      // poll goes on.
      const isReady = () => fetch(`${address}/status`).catch(() => undefined)
      await expect.poll(isReady, { timeout: patienceMs }).toBeTruthy()
      const capabilities = new Capabilities({ browserName: 'MiniBrowser', 'webkitgtk:browserOptions': {} })
      const browser = await new Builder().usingServer(address).withCapabilities(capabilities).build()
      // The test runs during this call. What follows is the clearing up.
      await use(browser)
      await browser.quit()
    } finally {
      // Runs also when the start or the test fails, so neither program is left behind.
      driver.kill()
      display.kill()
    }
  },
})

/**
 * `error` is set when a program can't be started at all. A bad exit code doesn't count.
 */
const isMissing = ['WebKitWebDriver', 'Xvfb'].some((program) => spawnSync(program, ['-help']).error)
test.skip(isMissing, 'WebKitWebDriver or Xvfb is not installed')

test('in WebKit a lesson is read, a photo is drawn on, a PDF becomes a lesson, and a reload loses nothing', async ({
  webkit,
  server,
  people,
  post,
}, testInfo) => {
  // A single wait may take a minute, so the whole walk gets five.
  test.setTimeout(5 * patienceMs)

  /** Waits for something in the page. `script` runs there, so it knows nothing of this file. */
  const until = <T>(failure: string, script: (argument: string) => T, argument = '') =>
    webkit.wait(() => webkit.executeScript<T>(script, argument), patienceMs, `${failure} ${argument}`) as Promise<NonNullable<T>>
  const see = (text: string) => until('never seen:', (text) => document.body.innerText.includes(text), text)
  /** Clicks a button or link once nothing covers it any more: no sign of loading, and no dialog that fades. */
  async function click(name: string) {
    // Returns the first control of that name whose centre is not covered. `contains` also accepts
    // a hit on something inside the button, such as an icon. A centre outside the window hits
    // nothing and doesn't count as free.
    const isFree = (name: string) => {
      const controls = [...document.querySelectorAll<HTMLElement>('button, a')]
      return controls.find((control) => {
        if (control.ariaLabel !== name && control.innerText.trim() !== name) return false
        const { left, top, width, height } = control.getBoundingClientRect()
        return control.contains(document.elementFromPoint(left + width / 2, top + height / 2))
      })
    }
    const control = (await until('never free:', isFree, name)) as unknown as WebElement
    // Moves the pointer and presses as a user would, where a scripted click would ignore whatever
    // lies on top.
    await webkit.actions().move({ origin: control }).click().perform()
  }
  // Every fourth value of the image data is a pixel's opacity. Values up to 30 of 255 are taken as
  // empty, and hidden canvases are left out.
  const seeInk = () =>
    until('no ink', () =>
      [...document.querySelectorAll<HTMLCanvasElement>('.drawing-surface canvas')].some(
        (canvas) =>
          canvas.offsetWidth > 0 &&
          canvas
            .getContext('2d')!
            .getImageData(0, 0, canvas.width, canvas.height)
            .data.some((value, i) => i % 4 === 3 && value > 30),
      ),
    )

  // Local storage belongs to an origin, so some address of the server must be open before the
  // author's sign-in data can be written.
  await webkit.get(`${server}/nothing`)
  await webkit.executeScript((author: object) => {
    for (const [key, value] of Object.entries(author)) localStorage.setItem(key, String(value))
  }, people.author)

  const lines = ['小草绿了', '小花开了']
  const itemvs = lines.map((Title) =>
    lessonPage({ elements: [element({ Title, Aufilecontent: sound(1), Txtustyle0: 'double', Txtucolor0: '#ff0000' })] }),
  )
  await webkit.get(`${server}/#/showlessonread?lid=${await createLesson(post, { itemvs })}`)
  await see(lines[0]!)
  await until('no underline', () => getComputedStyle(document.querySelector('.element-text')!).textDecorationLine === 'underline')
  await webkit.executeScript(() =>
    addEventListener('click', () => {
      const { play } = HTMLMediaElement.prototype
      HTMLMediaElement.prototype.play = function () {
        // `ended` comes only when a sound has played through, so it shows that WebKit can really
        // play it.
        this.addEventListener('ended', () => (document.body.dataset.heard = 'yes'))
        return play.call(this)
      }
    }),
  )
  await click('开始')
  // Nobody turns the page, so the second line appears only if the reader goes on by itself.
  await see(lines[1]!)
  await until('no sound', () => document.body.dataset.heard)

  // The driver can't use the file picker, which would close at once. It puts the files into the waiting input.
  await webkit.executeScript(() => {
    const { click } = HTMLInputElement.prototype
    // Other inputs keep their normal click.
    HTMLInputElement.prototype.click = function () {
      if (this.type !== 'file') click.call(this)
    }
  })
  const files = { '照片.png': await plainPng(1200, 900, '#77aacc'), '语文.pdf': chinesePdf().buffer }
  // The output folder belongs to this test, so other tests don't overwrite the files.
  const paths = Object.keys(files).map((name) => testInfo.outputPath(name))
  Object.values(files).forEach((content, i) => writeFileSync(paths[i]!, content))
  await webkit.get(`${server}/#/offlinefile`)
  await click('打开')
  // Several files are handed over as one text, with a path on each line.
  await webkit.findElement(By.css('input[type=file]')).sendKeys(paths.join('\n'))
  await see('语文')
  await click('播放')
  await click('手写')
  await until('no pad', () => document.querySelector('.drawing-surface .pen-pad.live'))
  // Press, two moves and release make one stroke with a bend in it.
  await webkit.actions().move({ x: 300, y: 300 }).press().move({ x: 400, y: 350 }).move({ x: 500, y: 300 }).release().perform()
  await seeInk()

  // The page must have stored its copy before the reload, or the stroke would be lost. The driver
  // waits for the promise that the script returns.
  await until('no copy', async () => {
    const opening = indexedDB.open('left-work')
    await new Promise((resolve) => (opening.onsuccess = resolve))
    const request = opening.result.transaction('works').objectStore('works').getAll()
    await new Promise((resolve) => (request.onsuccess = resolve))
    // An open connection could hold up the page's own work on the database.
    opening.result.close()
    const left = request.result as { kind: string; content: { handpic?: object } }[]
    const hasInk = ({ handpic = {} }) => Object.values(handpic).some(Boolean)
    // Waits for a stored lesson and for a stored drawing, which may be separate records.
    return left.some(({ kind }) => kind === 'lesson') && left.some(({ content }) => hasInk(content))
  })

  await webkit.navigate().refresh()
  await click('接着做')
  // The ink is on the pad again, and after the reload it can only come from the stored copy.
  await seeInk()
  await click('返回')
  await click('不保存')
  // Dropping the drawing must not take the opened lessons with it: the PDF is still listed.
  await see('语文')
})
