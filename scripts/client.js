// The built client.
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { pathsIn } from './changes.js'
import { replaceFolder } from './packages.js'
import { runTool } from './tool.js'

export const built = 'dist'
/** holds the fingerprint of what the client was built from */
const note = join(built, '.source')
export const sources = [
  'client',
  'records',
  'scripts',
  'index.html',
  'vite.config.ts',
  'tsconfig.json',
  'node_modules/.package-lock.json',
]

function fingerprint() {
  const hash = createHash('sha256')
  for (const path of pathsIn(sources).toSorted()) if (statSync(path).isFile()) hash.update(`${path}\n`).update(readFileSync(path))
  return hash.digest('hex')
}

export const isBuilt = () => existsSync(note) && readFileSync(note, 'utf8') === fingerprint()

const forms = {
  br: (content) => promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  // Browsers take brotli over secure connections only.
  gz: (content) => promisify(gzip)(content, { level: 9 }),
}

/** Leaves a compressed copy beside every text file; the server sends these. */
const compress = (folder) =>
  Promise.all(
    readdirSync(folder, { recursive: true })
      .filter((name) => /\.(m?js|css|html|svg|json)$/.test(name))
      .map(async (name) => {
        const content = await readFile(join(folder, name))
        for (const [form, pack] of Object.entries(forms)) await writeFile(join(folder, `${name}.${form}`), await pack(content))
      }),
  )

/** The present client is in use until the new one is whole. Returns whether that succeeded. */
export async function build() {
  const source = fingerprint()
  console.log('正在生成网页，需要一两分钟……')
  const place = `${built}.new`
  if (!(await runTool(`npx --no-install vite build --logLevel warn --outDir ${place} --emptyOutDir`))) return false
  await compress(place)
  writeFileSync(join(place, '.source'), source)
  replaceFolder(place, built)
  return true
}
