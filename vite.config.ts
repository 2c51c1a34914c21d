import { readdirSync } from 'node:fs'
import vue from '@vitejs/plugin-vue'
import IconsResolver from 'unplugin-icons/resolver'
import Icons from 'unplugin-icons/vite'
import { ElementPlusResolver } from 'unplugin-vue-components/resolvers'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vitest/config'
import { serviceWorker } from './scripts/serviceWorker.ts'
import { wholeFiles } from './scripts/wholeFiles.ts'

const widgets = 'element-plus/es/components'
const widgetStyles = readdirSync(`node_modules/${widgets}`, { recursive: true, encoding: 'utf8' })
  .filter((file) => /^[\w-]+.style.css\.mjs$/.test(file))
  .map((file) => `${widgets}/${file.replaceAll('\\', '/').slice(0, -'.mjs'.length)}`)

export default defineConfig({
  plugins: [
    vue(),
    Components({
      dirs: [],
      resolvers: [ElementPlusResolver(), IconsResolver({ prefix: 'i', enabledCollections: ['ph'] })],
      dts: 'client/components.d.ts',
    }),
    Icons({ compiler: 'vue3' }),
    wholeFiles(),
    serviceWorker(),
  ],
  build: {
    // The README names the oldest browsers that work.
    target: ['safari16.4', 'chrome120', 'firefox121'],
    chunkSizeWarningLimit: 1200,
    rolldownOptions: { checks: { pluginTimings: false, bundlerTimings: false } },
  },
  // A package that is first met when a screen is opened would reload the page, with all that was typed. So those are named here
  // that are found too late: what the plugins import, and what only workers do.
  optimizeDeps: {
    entries: ['index.html', 'client/**/*Worker.ts', '!client/serviceWorker.ts'],
    include: ['element-plus/es', ...widgetStyles],
  },
  server: {
    proxy: {
      // Everything but the client's own files comes from the server.
      '^/(?!$|[?@~]|__|index\\.html|client/|records/|node_modules/)': `http://127.0.0.1:${process.env.PORT ?? 8080}`,
    },
  },
  // The preview of a build has everything itself.
  preview: { proxy: {} },
  test: { include: ['{records,client,server}/**/*.test.ts', 'tests/contract/*.test.ts'], testTimeout: 120_000 },
})
