import { spawn } from 'node:child_process'
import { once } from 'node:events'

/** Starts the server as `npm start` does, in a process of its own: for tests that kill it and for measurements. */
export async function spawnServer(folder: string) {
  const env = { ...process.env, DATA: folder, PORT: '0' }
  const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  let output = ''
  while (!output.includes('http')) output += (await once(server.stdout, 'data'))[0]
  return {
    address: output.match(/http\S+/)![0],
    /** the administrator's, at a first start */
    password: output.match(/密码.*：(\S+)/)?.[1] ?? '',
    kill: () => void server.kill('SIGKILL'),
  }
}
