// Leaves a compressed copy beside every text file of the built client; the server sends these.
import { readdirSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

const forms = {
  br: (content) => promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  // Browsers take brotli over secure connections only.
  gz: (content) => promisify(gzip)(content, { level: 9 }),
}

const files = readdirSync('dist', { recursive: true }).filter((name) => /\.(m?js|css|html|svg|json)$/.test(name))
await Promise.all(
  files.map(async (name) => {
    const content = await readFile(join('dist', name))
    for (const [form, pack] of Object.entries(forms)) await writeFile(join('dist', `${name}.${form}`), await pack(content))
  }),
)
