// The packages that the project needs. This runs before anything is installed: plain Node only.
import { spawnSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, statfsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { exitWith, runTool, takeTurn } from './tool.js'

const folder = 'node_modules'
const installed = `${folder}/.package-lock.json`
const packagesOf = (file) => JSON.parse(readFileSync(file, 'utf8')).packages

export const hasPackages = () => existsSync(installed)

/** Returns whether every package has its version. Builds for other systems are listed but never installed. */
export function isComplete() {
  if (!hasPackages()) return false
  const present = packagesOf(installed)
  return Object.entries(packagesOf('package-lock.json')).every(
    ([path, { version, optional }]) => !path || present[path]?.version === version || (optional && !present[path]),
  )
}

// Speech recognition runs without the GPU files that its runtime would download.
const env = { ...process.env, ONNXRUNTIME_NODE_INSTALL: 'skip' }
// What has to be compiled finds the headers of this Node.js, where they are installed: beside it, or in the package that brought it.
// Debian's npm would take those of Debian's own Node.js.
const nodeFolder = join(dirname(process.execPath), '..')
const nodePackage = join(nodeFolder, 'node_modules', `node-${process.platform}-${process.arch}`)
const headers = [nodeFolder, nodePackage].find((folder) => existsSync(join(folder, 'include/node/node.h')))
if (headers) env.npm_config_nodedir = headers
/** npm explains itself at length, with stack traces, and keeps all of that in its logs. */
const quietly = '--no-audit --no-fund --loglevel=silent'
export const details = '详细记录在 ~/.npm/_logs。'

/** What most often keeps packages from being installed. */
export function advice() {
  const { bavail, bsize } = statfsSync('.')
  return `请检查网络和磁盘空间（需要 2 GB，还有 ${((bavail * bsize) / 2 ** 30).toFixed(1)} GB）`
}

/** Puts a finished folder in the place of the present one, which works until then. */
export function replaceFolder(finished, present) {
  // Otherwise a power failure could leave its files there, but empty.
  spawnSync('sync')
  const old = `${present}.old`
  rmSync(old, { recursive: true, force: true })
  if (existsSync(present)) renameSync(present, old)
  renameSync(finished, present)
  rmSync(old, { recursive: true, force: true })
}

/** Installs the packages beside the present ones. Returns whether that succeeded. Whoever has some isn't kept waiting for the network. */
export async function install() {
  console.log('正在下载和安装程序包，需要几分钟……')
  const place = `${folder}.new`
  rmSync(place, { recursive: true, force: true })
  mkdirSync(place)
  for (const file of ['package.json', 'package-lock.json']) copyFileSync(file, join(place, file))
  const retries = hasPackages() ? '--fetch-retries=0' : ''
  const succeeded = await runTool(`npm ci ${quietly} ${retries}`, { cwd: place, env, stdio: 'ignore' })
  if (succeeded) replaceFolder(join(place, folder), folder)
  rmSync(place, { recursive: true, force: true })
  return succeeded
}

const driver = `${folder}/better-sqlite3/build`
/** Another process tries it, since this one would keep the driver that it has loaded. */
const driverWorks = () =>
  spawnSync(process.execPath, ['-e', `new (require('better-sqlite3'))(':memory:')`], { stdio: 'ignore' }).status === 0

/** The database's driver is compiled for one version of Node.js. After a change of that it is made anew. */
export async function mendDriver() {
  if (driverWorks()) return
  await takeTurn()
  if (driverWorks()) return
  console.log('Node.js 的版本变了，正在重新安装数据库驱动……')
  // A server that still runs keeps the old file.
  const old = `${driver}.old`
  rmSync(old, { recursive: true, force: true })
  if (existsSync(driver)) renameSync(driver, old)
  if ((await runTool(`npm rebuild better-sqlite3 ${quietly}`, { env, stdio: 'ignore' })) && driverWorks())
    return rmSync(old, { recursive: true, force: true })
  rmSync(driver, { recursive: true, force: true })
  if (existsSync(old)) renameSync(old, driver)
  exitWith(`数据库驱动没有装好。请检查网络，并安装 build-essential 和 python3，然后再试；也可以先换回原来的 Node.js。${details}`)
}
