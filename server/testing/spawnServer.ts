import { spawn } from 'node:child_process'
import { once } from 'node:events'

/** Starts the server as `npm start` does, in a process of its own: for tests that kill it and for measurements. */
export async function spawnServer(folder: string, { port = 0, script = 'server/main.ts' } = {}) {
  const env = { ...process.env, DATA: folder, PORT: String(port) }
  const server = spawn(process.execPath, ['--import', 'tsx', script], { env, stdio: ['ignore', 'pipe', 'pipe'] })
  const exited = once(server, 'close')
  let output = ''
  server.stderr.pipe(process.stderr, { end: false })
  await new Promise<void>((resolve, reject) => {
    server.stdout.on('data', (text) => /http:\S+\n/.test((output += text)) && resolve())
    server.stderr.on('data', (text) => (output += text))
    void exited.then(() => reject(new Error(output)))
  })
  return {
    address: output.match(/http:\S+/)![0],
    /** the administrator's, at a first start */
    password: output.match(/密码.*：(\S+)/)?.[1] ?? '',
    pid: server.pid!,
    kill: () => void server.kill('SIGKILL'),
    /** Sends a signal and returns the exit code. */
    stop: async (signal: NodeJS.Signals = 'SIGTERM') => (server.kill(signal), (await exited)[0] as number | null),
  }
}
