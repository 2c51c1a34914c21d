import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { tmpdir } from 'node:os'
import { expect, onTestFinished, test } from 'vitest'

const tool = new URL('../../scripts/tool.js', import.meta.url)

/** Starts a process that waits for its turn to install, and keeps it. */
function install() {
  const script = `import('${tool}').then(({ takeTurn }) => takeTurn()).then(() => { console.log('my turn'); setInterval(() => {}, 1000) })`
  const child = spawn(process.execPath, ['-e', script], { cwd: tmpdir(), stdio: ['ignore', 'pipe', 'inherit'] })
  onTestFinished(() => void child.kill('SIGKILL'))
  return { child, said: async () => String((await once(child.stdout, 'data'))[0]).trim() }
}

// macOS has no names that go with their process.
test.skipIf(process.platform === 'darwin')(
  'who installs at the same time waits, and not for one that was killed',
  { timeout: 60_000 },
  async () => {
    const first = install()
    expect(await first.said()).toBe('my turn')
    const second = install()
    expect(await second.said()).toMatch('另一个安装在进行')
    first.child.kill('SIGKILL')
    expect(await second.said()).toBe('my turn')
  },
)
