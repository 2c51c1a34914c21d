// `npm start` installs and builds what has changed, and becomes the server. If that fails, what was there before is used.
import { existsSync } from 'node:fs'
import { build, built, isBuilt } from './client.js'
import { advice, details, hasPackages, install, isComplete, mendDriver } from './packages.js'
import { endTurn, exitWith, runTool, takeTurn } from './tool.js'

// Killing npm ends only the shell in between.
const parent = process.ppid
if (process.env.npm_lifecycle_event)
  setInterval(() => process.ppid !== parent && process.kill(process.pid, 'SIGTERM'), 500).unref()

await takeTurn()
if (hasPackages()) {
  await mendDriver()
  // Nothing is replaced while a server uses it.
  const isCurrent = isComplete() && isBuilt()
  if (!isCurrent && !(await runTool('node --import tsx server/commands/checkFree.ts'))) process.exit(1)
}
if (!isComplete()) {
  if (await install()) await mendDriver()
  else if (!hasPackages()) exitWith(`程序包没有装好。${advice()}，然后再运行 npm start。${details}`)
  else console.error(`新的程序包没有装好，先使用原来的。${advice()}，然后重新启动。${details}`)
}
if (!isBuilt() && !(await build())) {
  if (!existsSync(built)) exitWith('网页没有生成，服务器没有启动。')
  console.error('新的网页没有生成，先使用原来的。')
}
endTurn()

await import('tsx')
await import('../server/main.ts').catch((error) => {
  if (error.code !== 'ERR_MODULE_NOT_FOUND') throw error
  exitWith(
    `新版本缺少程序包，服务器没有启动：${error.message}\n请检查网络，然后再试。要先回到原来的版本，见 docs/installing.md 的 Updating。`,
  )
})
