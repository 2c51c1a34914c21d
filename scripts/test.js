// Everything that must hold, side by side where it can be. The last line counts the tests that ran.
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const reports = mkdtempSync(join(tmpdir(), 'reports-'))
const unit = join(reports, 'unit.json')
const browser = join(reports, 'browser.json')
const failed = []

/** Runs one tool and shows what it said once it is done, so that lines of several don't mix. */
function run(name, command, env = {}) {
  const started = Date.now()
  return new Promise((resolve) => {
    const child = spawn(`npx --no-install ${command}`, { shell: true, env: { ...process.env, ...env } })
    const said = []
    child.stdout.on('data', (data) => said.push(data))
    child.stderr.on('data', (data) => said.push(data))
    child.on('close', (code) => {
      console.log(`\n== ${name} (${((Date.now() - started) / 1000).toFixed(1)} s)\n${Buffer.concat(said).toString().trim()}`)
      if (code !== 0) failed.push(name)
      resolve(code === 0)
    })
  })
}

/** The numbers in a runner's own report; none where it did not get as far as writing one. */
function count(report, numbers) {
  try {
    return numbers(JSON.parse(readFileSync(report, 'utf8')))
  } catch (error) {
    console.log(`no report: ${error.message}`)
    return [0, 0]
  }
}

const [built] = await Promise.all([
  run('build', 'vite build --logLevel warn'),
  run('types', 'vue-tsc --noEmit'),
  run('lint', 'oxlint'),
  run('format', 'prettier --check --cache --log-level warn .'),
  run('unit tests', `vitest run --reporter=default --reporter=json --outputFile.json=${unit}`),
])
// Browsers want the machine for themselves, or they miss their moments.
if (built) await run('browser tests', 'playwright test --reporter=list,json', { PLAYWRIGHT_JSON_OUTPUT_NAME: browser })

const results = [
  count(unit, ({ numPassedTests, numFailedTests }) => [numPassedTests, numFailedTests]),
  count(browser, ({ stats }) => {
    if (stats.skipped) console.log('\nNot tried in WebKit: WebKitWebDriver or Xvfb is not installed.')
    return [stats.expected + stats.flaky, stats.unexpected]
  }),
]
rmSync(reports, { recursive: true })
const sum = (place) => results.reduce((total, result) => total + result[place], 0)

if (failed.length) console.log(`\nNot in order: ${failed.join(', ')}`)
console.log(`\n${sum(0)} passed, ${sum(1)} failed`)
process.exitCode = failed.length ? 1 : 0
