import vue from '@vitejs/plugin-vue'
import { VantResolver } from '@vant/auto-import-resolver'
import components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import { compress } from './scripts/compress.ts'
import { devServer } from './scripts/dev-server.ts'
import { pageFiles } from './scripts/page-files.ts'
import { rpxUnit } from './scripts/rpx.ts'

export default defineConfig({
  plugins: [
    pageFiles(),
    vue(),
    components({ resolvers: [VantResolver()], dirs: [], dts: false }),
    compress(),
    devServer(),
  ],
  publicDir: 'app/static',
  css: { postcss: { plugins: [rpxUnit] } },
  environments: {
    client: { build: { outDir: 'dist/app', cssTarget: ['chrome87', 'safari14'] } },
    ssr: {
      build: {
        outDir: 'dist/cloud',
        copyPublicDir: false,
        target: 'node20',
        rollupOptions: { input: 'cloud/main.ts' },
      },
    },
  },
})
