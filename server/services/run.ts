import { execFile } from 'node:child_process'
import { Refusal } from '../http/endpoint'
import { limitConcurrency } from './limitConcurrency'

/** The refusal for a program that isn't installed. */
export class MissingProgram extends Refusal {
  constructor(program: string) {
    super(`服务器没有安装 ${program}！`)
  }
}

const limited = limitConcurrency(3)

/**
 * Runs an installed program with a list of arguments, never through a shell, and returns its standard output. Throws
 * `MissingProgram` if it isn't installed, and an Error if it fails or times out.
 */
export const run = (program: string, args: readonly string[], timeoutSeconds = 60): Promise<Buffer> =>
  limited(
    () =>
      new Promise((resolve, reject) => {
        const options = {
          timeout: timeoutSeconds * 1000,
          killSignal: 'SIGKILL',
          maxBuffer: 64 << 20,
          encoding: 'buffer',
        } as const
        execFile(program, args, options, (error, output, errors) => {
          if (!error) resolve(output)
          else if (error.code === 'ENOENT') reject(new MissingProgram(program))
          else reject(new Error(`${program}: ${errors.toString().trim().slice(-500) || error.message}`))
        })
      }),
  )
