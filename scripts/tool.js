import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { statSync } from 'node:fs'
import { createServer } from 'node:net'
import { setTimeout } from 'node:timers/promises'

/** Ends the process with a one-line reason. */
export function exitWith(reason) {
  console.error(reason)
  process.exit(1)
}

const isWindows = process.platform === 'win32'

const turn = createServer().unref()
/**
 * Waits until no other process installs or builds in this folder: two would ruin each other's work. The name that is held
 * meanwhile needs no file, and the system frees it with the process. macOS has no such names.
 */
export async function takeTurn() {
  if (turn.listening) return
  const { dev, ino } = statSync('.')
  const name = `${isWindows ? '\\\\?\\pipe\\' : '\0'}qelvo-${dev}-${ino}`
  const isTaken = () =>
    once(turn.listen(name), 'listening').then(
      () => false,
      ({ code }) => code === 'EADDRINUSE',
    )
  if (!(await isTaken())) return
  console.log('这里已经有另一个安装在进行，等它完成……')
  while (await isTaken()) await setTimeout(1000)
}
export const endTurn = () => void turn.close()

const secondsBetweenSigns = 30

/** Runs a command, which ends with this process, and shows that it goes on. Resolves to whether it succeeded. */
export function runTool(command, options) {
  // As a group of its own it is ended with all that it has started.
  const child = spawn(command, { shell: true, detached: !isWindows, stdio: ['ignore', 'inherit', 'inherit'], ...options })
  const started = Date.now()
  const sign = setInterval(
    () => console.log(`还在进行，已经 ${Math.round((Date.now() - started) / 1000)} 秒……`),
    secondsBetweenSigns * 1000,
  )
  const stop = () => {
    // Whoever starts next finds nobody at work.
    process.kill(isWindows ? child.pid : -child.pid, 'SIGKILL')
    process.exit(1)
  }
  const signals = ['SIGTERM', 'SIGINT', 'SIGHUP']
  for (const signal of signals) process.once(signal, stop)
  return new Promise((resolve) =>
    child.once('close', (code) => {
      clearInterval(sign)
      for (const signal of signals) process.off(signal, stop)
      resolve(code === 0)
    }),
  )
}
