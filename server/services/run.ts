import { execFile } from 'node:child_process'
import { Refusal } from '../http/endpoint'
import { limitConcurrency } from './limitConcurrency'

/** A program that this machine doesn't have. */
export class Missing extends Refusal {
  constructor(program: string) {
    super(`服务器没有安装 ${program}！`)
  }
}

const inTurn = limitConcurrency(3)

/**
 * Runs a program of this machine with a list of arguments, never through a shell, and answers what it prints.
 * Throws Missing where the program isn't installed, and an Error where it fails or takes too long.
 */
export const run = (program: string, args: readonly string[], seconds = 60): Promise<Buffer> =>
  inTurn(
    () =>
      new Promise((resolve, reject) => {
        const options = { timeout: seconds * 1000, killSignal: 'SIGKILL', maxBuffer: 64 << 20, encoding: 'buffer' } as const
        execFile(program, args, options, (error, output, errors) => {
          if (!error) resolve(output)
          else if (error.code === 'ENOENT') reject(new Missing(program))
          else reject(new Error(`${program}: ${errors.toString().trim().slice(-500) || error.message}`))
        })
      }),
  )
