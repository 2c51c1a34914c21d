import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import type { Plugin } from 'vite'

const forms = {
  br: (content: Buffer) => promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
  // Browsers take brotli over secure connections only.
  gz: (content: Buffer) => promisify(gzip)(content, { level: 9 }),
}

/** Leaves a compressed copy beside every text file of the build; the server sends these. */
export const compress = (): Plugin => ({
  name: 'compress',
  apply: 'build',
  async writeBundle({ dir = '' }, bundle) {
    const texts = Object.keys(bundle).filter((name) => /\.(m?js|css|html|svg|json)$/.test(name))
    await Promise.all(
      texts.map(async (name) => {
        const content = await readFile(join(dir, name))
        for (const [form, pack] of Object.entries(forms)) await writeFile(join(dir, `${name}.${form}`), await pack(content))
      }),
    )
  },
})
