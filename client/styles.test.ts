import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'

const root = fileURLToPath(new URL('.', import.meta.url))

/** Returns a file's styles that apply to the whole page from the moment its chunk loads. */
function globalStyles(file: string) {
  const text = readFileSync(join(root, file), 'utf8')
  const styles = file.endsWith('.css') ? text : (text.match(/(?<=<style>)[^]*?(?=<\/style>)/g) ?? []).join('\n')
  return styles.replaceAll(/\/\*[^]*?\*\//g, '')
}

/** Returns the keyframes, and the classes that begin a selector unqualified: `.a` and `.a > b`, but not `.a.b` or `.a:has(b)`. */
const definedNames = (styles: string) => new Set(styles.match(/(?<=^\s*)(@keyframes [\w-]+|\.[\w-]+(?=[ ,]))/gm))

/** Several components place their own classes inside those of Element Plus and of a dialog's overlay. */
const isSharedAncestor = (name: string) => name.startsWith('.el-') || name === '.is-penetrable'

test('no global class or animation is defined in two files', () => {
  const definitions = new Map<string, string[]>()
  for (const file of readdirSync(root, { recursive: true, encoding: 'utf8' }).filter((name) => /\.(vue|css)$/.test(name)))
    for (const name of definedNames(globalStyles(file))) definitions.set(name, [...(definitions.get(name) ?? []), file])

  expect(definitions.get('.sheet')).toContain('look.css')
  expect([...definitions].filter(([name, files]) => files.length > 1 && !isSharedAncestor(name))).toEqual([])
})
