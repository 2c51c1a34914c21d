import { spawn } from 'node:child_process'

/** Ends the process with a one-line reason. */
export function exitWith(reason) {
  console.error(reason)
  process.exit(1)
}

const isWindows = process.platform === 'win32'

/** Runs a command, which ends with this process. Resolves to whether it succeeded. */
export function runTool(command, options) {
  // As a group of its own it is ended with all that it has started.
  const child = spawn(command, { shell: true, detached: !isWindows, stdio: ['ignore', 'inherit', 'inherit'], ...options })
  const stop = () => {
    process.kill(isWindows ? child.pid : -child.pid)
    process.exit(1)
  }
  const signals = ['SIGTERM', 'SIGINT', 'SIGHUP']
  for (const signal of signals) process.once(signal, stop)
  return new Promise((resolve) =>
    child.once('close', (code) => {
      for (const signal of signals) process.off(signal, stop)
      resolve(code === 0)
    }),
  )
}
