import { replaceBlockedStorage } from './core/device/blockedStorage'
import { fetchFiles, isOutdated } from './core/files/fetchWhole'

/*
 * The start page contains this script, and a template with the tags of the client's scripts and styles. They are put into the
 * page when their files have arrived.
 */

const isStorageBlocked = replaceBlockedStorage()

const retryMs = 3000
/** On a quick line nothing is said before the client shows itself. */
const sayDelayMs = 2000
/**
 * A browser without a cache loads each file again by itself. If that fails, only a reload helps. They are counted in
 * storage, so where that is blocked, the user reloads.
 */
const maxReloads = isStorageBlocked ? 0 : 5
const reloadsKey = 'StartReloads'

/** Says something in the place of the client, until that has started. */
function say(text: string) {
  const app = document.querySelector('#app')!
  if (!app.querySelector(':not([role=status])'))
    app.innerHTML = `<p role="status" style="padding: 40vh 1em; text-align: center; font: 20px sans-serif">${text}</p>`
}
setTimeout(() => say('正在打开……'), sayDelayMs)

/** The Android app may hand over a file before the client runs, which then finds its path here. */
const handedOverKey = 'pendingFilePath'
const clientRuns = new AbortController()
function keepHandedOver(event: Event) {
  const { filePath } = (event as CustomEvent<{ filePath: string }>).detail
  const paths = new Set((localStorage.getItem(handedOverKey) ?? '').split('\n').filter(Boolean))
  localStorage.setItem(handedOverKey, [...paths.add(filePath)].join('\n'))
}
addEventListener('fileReceived', keepHandedOver, { signal: clientRuns.signal })

const insert = (tag: Element) =>
  new Promise((resolve, reject) => {
    const inserted = document.importNode(tag)
    inserted.addEventListener('load', resolve)
    inserted.addEventListener('error', reject)
    document.head.append(inserted)
  })

/** Resolves when the client runs, or rejects if a file that had arrived can't be loaded. */
async function start() {
  const { content } = document.querySelector('template')!
  const paths = [...content.children].map((tag) => tag.getAttribute('src') ?? tag.getAttribute('href')!)
  const haveArrived = async () => {
    const [outcome] = await Promise.allSettled([fetchFiles(paths)])
    return outcome.status === 'fulfilled'
  }
  while (!(await haveArrived())) {
    if (await isOutdated().catch(() => false)) return location.reload()
    await new Promise((resolve) => setTimeout(resolve, retryMs))
  }
  // The client finds its styles when it starts.
  for (const tags of ['link[rel=stylesheet]', 'script']) await Promise.all([...content.querySelectorAll(tags)].map(insert))
  clientRuns.abort()
  sessionStorage.removeItem(reloadsKey)
}

start().catch(() => {
  const reloads = Number(sessionStorage.getItem(reloadsKey)) + 1
  sessionStorage.setItem(reloadsKey, String(reloads))
  if (reloads <= maxReloads) setTimeout(() => location.reload(), retryMs)
  else say('网页没有打开。请检查网络，然后刷新。')
})
