import { type ChildProcess, execFile } from 'node:child_process'
import { Refusal } from '../http/endpoint'
import { limitConcurrency } from './limitConcurrency'

/** The refusal for a program that isn't installed. */
export class MissingProgram extends Refusal {
  constructor(program: string) {
    super(`服务器没有安装 ${program}！`)
  }
}

/** A program that still runs when the server's process ends, such as for a slow document, ends with it. */
const running = new Set<ChildProcess>()
process.on('exit', () => running.forEach((child) => child.kill('SIGKILL')))

/**
 * Runs an installed program with a list of arguments, never through a shell, and returns its standard output and its
 * warnings. Throws `MissingProgram` if it isn't installed, a Refusal if it times out, and an Error if it fails.
 */
export const execute = (program: string, args: readonly string[], timeoutSeconds: number) =>
  new Promise<{ output: Buffer; warnings: string }>((resolve, reject) => {
    const options = { timeout: timeoutSeconds * 1000, killSignal: 'SIGKILL', maxBuffer: 64 << 20, encoding: 'buffer' } as const
    const child = execFile(program, args, options, (error, output, errors) => {
      running.delete(child)
      const warnings = errors.toString().trim()
      if (!error) resolve({ output, warnings })
      else if (error.code === 'ENOENT') reject(new MissingProgram(program))
      else if (error.killed) reject(new Refusal('处理这个文件用时太长，请把它分成几个小文件！'))
      else reject(new Error(`${program}: ${warnings.slice(-500) || error.message}`))
    })
    running.add(child)
  })

/**
 * Each kind of work waits in a queue of its own, so that documents and videos, which take minutes, hold up nothing else. One place
 * in each stays free of whoever has the others.
 */
export const queues = { quick: limitConcurrency(3, 2), documents: limitConcurrency(2, 1), videos: limitConcurrency(2, 1) }

/** Executes a program when it has its turn in a queue, and returns its standard output. */
export const run = async (program: string, args: readonly string[], timeoutSeconds = 60, queue = queues.quick) =>
  (await queue(() => execute(program, args, timeoutSeconds))).output
