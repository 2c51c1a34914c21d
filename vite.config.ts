import vue from '@vitejs/plugin-vue'
import IconsResolver from 'unplugin-icons/resolver'
import Icons from 'unplugin-icons/vite'
import { ElementPlusResolver } from 'unplugin-vue-components/resolvers'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vitest/config'
import { serviceWorker } from './scripts/serviceWorker.ts'

export default defineConfig({
  plugins: [
    vue(),
    Components({
      dirs: [],
      resolvers: [ElementPlusResolver(), IconsResolver({ prefix: 'i', enabledCollections: ['ph'] })],
      dts: 'client/components.d.ts',
    }),
    Icons({ compiler: 'vue3' }),
    serviceWorker(),
  ],
  build: {
    // The README names the oldest browsers that work.
    target: ['safari16.4', 'chrome120', 'firefox121'],
    chunkSizeWarningLimit: 1200,
    rolldownOptions: { checks: { pluginTimings: false } },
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
