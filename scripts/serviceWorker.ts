import type { Plugin } from 'vite'
import { VitePWA } from 'vite-plugin-pwa'

/*
 * Chooses what the service worker stores in advance: what is needed to start, and to open, play and edit lesson files.
 * Everything else is stored when it is first used: the pieces of the reading font, and large libraries for single commands.
 */

/** A script above this size is stored in advance only if a screen or dialog can't open without it. */
const maxOptionalBytes = 100_000

/** These modules open on demand, with all that they import statically. */
const essentialModules = /\.vue$|\/offline\/pdf\.ts$/

/** The page and its styles; for documents the PDF worker, its picture decoders and its symbol fonts. */
const essentialFiles = /\.(html|css)$|pdf\.worker|(openjpeg|jbig2|qcms).*\.wasm$|Foxit(Symbol|Dingbats)/
/** The character maps that Chinese documents commonly use. */
const chineseCmaps = /^assets\/(Adobe-(GB|CNS)1-UCS2|GBK?(p|pc)?-EUC|GBK2K|ETen(ms)?-B5|B5pc|Uni(GB|CNS)-(UCS2|UTF16))-/

/** Builds `client/serviceWorker.ts` with its list of files. */
export function serviceWorker(): Plugin[] {
  const essentialScripts = new Set<string>()

  const findEssentialScripts: Plugin = {
    name: 'find-essential-scripts',
    generateBundle(_, bundle) {
      const chunks = new Map(Object.values(bundle).flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file]] : [])))
      for (const [name, { isEntry, moduleIds }] of chunks)
        if (isEntry || moduleIds.some((id) => essentialModules.test(id))) essentialScripts.add(name)
      // The loop also visits the names that it adds.
      for (const name of essentialScripts) for (const imported of chunks.get(name)?.imports ?? []) essentialScripts.add(imported)
    },
  }

  const isPrecached = ({ url, size }: { url: string; size: number }) =>
    url.endsWith('.js')
      ? size <= maxOptionalBytes || essentialScripts.has(url)
      : essentialFiles.test(url) || chineseCmaps.test(url)

  const plugins: Plugin[] = [
    findEssentialScripts,
    ...VitePWA({
      strategies: 'injectManifest',
      srcDir: 'client',
      filename: 'serviceWorker.ts',
      injectRegister: false,
      manifest: false,
      injectManifest: {
        rollupFormat: 'iife',
        globPatterns: ['index.html', 'assets/*.{js,mjs,css,wasm,pfb,bcmap}'],
        maximumFileSizeToCacheInBytes: 20 * 2 ** 20,
        buildPlugins: { vite: [{ name: 'warnings-only', config: () => ({ logLevel: 'warn' }) }] },
        manifestTransforms: [(files) => ({ manifest: files.filter(isPrecached) })],
      },
    }),
  ]
  // Tests and benchmarks build pages of their own, which need no service worker.
  const apply: Plugin['apply'] = ({ build }, { command }) => command === 'build' && !build?.rolldownOptions?.input
  return plugins.filter((plugin) => plugin.apply !== 'serve').map((plugin) => Object.assign(plugin, { apply }))
}
