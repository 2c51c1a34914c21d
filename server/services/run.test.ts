import { execFile } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { execute } from './run'

test('a program ends with the process that runs it', async () => {
  const cwd = mkdtempSync(join(tmpdir(), 'qelvo-'))
  onTestFinished(() => rmSync(cwd, { recursive: true }))
  const script = `
    const { execute } = await import(${JSON.stringify(resolve('server/services/run.ts'))})
    void execute('sh', ['-c', 'touch started; sleep 1; touch finished'], 60)
    const { existsSync } = await import('node:fs')
    setInterval(() => existsSync('started') && process.exit(), 10)`
  const tsx = import.meta.resolve('tsx')
  await promisify(execFile)(process.execPath, ['--import', tsx, '--input-type=module', '-e', script], { cwd })
  await setTimeout(1500)
  expect(readdirSync(cwd)).toEqual(['started'])
})

test.skipIf(!existsSync('/proc'))('a program that writes where there is no room has failed, whatever it says', async () => {
  await expect(execute('true', ['/proc/sound.wav'], 60)).rejects.toThrow('磁盘已满')
})
