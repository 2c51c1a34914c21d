import { build, type Plugin } from 'vite'

/*
 * Makes the page, and each import on demand, fetch its files whole before the browser loads them: see
 * `client/core/files/fetchWhole.ts`.
 */

const tags = /[ \t]*<(script type="module"|link rel="(modulepreload|stylesheet)") crossorigin.*\n/g

/** Builds the script that stands in the start page itself. */
async function startScript(): Promise<string> {
  const lib = { entry: 'client/startPage.ts', name: 'start', formats: ['iife' as const] }
  const built = await build({ configFile: false, publicDir: false, logLevel: 'warn', build: { write: false, minify: true, lib } })
  const [bundle] = built as Extract<typeof built, unknown[]>
  return bundle!.output[0].code.trim()
}

export function wholeFiles(): Plugin {
  const styles = new Set<string>()
  return {
    name: 'whole-files',
    apply: ({ build }, { command }) => command === 'build' && !build?.rolldownOptions?.input,
    config: () => ({
      // An import of a single script names it too. An import of styles has no script left.
      build: {
        modulePreload: { resolveDependencies: (file, imports) => (imports.length || styles.has(file) ? imports : [file]) },
      },
    }),
    generateBundle(_, bundle) {
      for (const [name, file] of Object.entries(bundle))
        if (file.type === 'chunk' && file.moduleIds.every((id) => id.endsWith('.css'))) styles.add(name)
    },
    transform: {
      filter: { id: /vite\/preload-helper/ },
      handler: (code) => `import { fetchFiles } from '/client/core/files/fetchWhole.ts'
${code.replace('export const __vitePreload =', 'const preload =')}
export const __vitePreload = async (load, files = [], importer) => {
  await fetchFiles(files.map((file) => '/' + file))
  return preload(load, files, importer)
}`,
    },
    transformIndexHtml: {
      order: 'post',
      async handler(html) {
        const moved = html.match(tags)!.join('')
        const end = `    <template>\n${moved}    </template>\n    <script>${await startScript()}</script>\n  </body>`
        return html.replace(tags, '').replace('  </body>', () => end)
      },
    },
  }
}
