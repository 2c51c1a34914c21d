import { execFile } from 'node:child_process'
import { Refusal } from '../endpoint'

/** A program that this machine doesn't have. */
export class Missing extends Refusal {
  constructor(program: string) {
    super(`服务器没有安装 ${program}！`)
  }
}

/** At most so many conversions run at once; the others wait, and the requests that need none go on. */
const atOnce = 3
let running = 0
const waiting: (() => void)[] = []

async function turn() {
  if (running < atOnce) running++
  else await new Promise<void>((go) => waiting.push(go))
}

function next() {
  const go = waiting.shift()
  if (go) go()
  else running--
}

/**
 * Runs a program of this machine with a list of arguments, never through a shell, and answers what it prints.
 * Throws Missing where the program isn't installed, and an Error where it fails or takes too long.
 */
export async function run(program: string, args: readonly string[], seconds = 60): Promise<Buffer> {
  await turn()
  try {
    return await new Promise((resolve, reject) => {
      const options = { timeout: seconds * 1000, killSignal: 'SIGKILL', maxBuffer: 64 << 20, encoding: 'buffer' } as const
      execFile(program, args, options, (error, output, errors) => {
        if (!error) resolve(output)
        else if (error.code === 'ENOENT') reject(new Missing(program))
        else reject(new Error(`${program}: ${errors.toString().trim().slice(-500) || error.message}`))
      })
    })
  } finally {
    next()
  }
}
