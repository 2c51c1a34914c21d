import vue from '@vitejs/plugin-vue'
import IconsResolver from 'unplugin-icons/resolver'
import Icons from 'unplugin-icons/vite'
import { ElementPlusResolver } from 'unplugin-vue-components/resolvers'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vitest/config'
import { compress } from './scripts/compress.ts'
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
    compress(),
    serviceWorker(),
  ],
  build: { chunkSizeWarningLimit: 1200 },
  server: {
    proxy: {
      '^/(Pictures/|strokes/|\\w+(/\\w+)?$)': {
        target: `http://127.0.0.1:${process.env.PORT ?? 8080}`,
        bypass: (request) =>
          request.method === 'POST' || /^\/(Pictures|strokes)\//.test(request.url!) ? undefined : request.url,
      },
    },
  },
  test: { include: ['{records,client,server}/**/*.test.ts', 'tests/contract/*.test.ts'], testTimeout: 120_000 },
})
