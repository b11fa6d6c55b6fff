import vue from '@vitejs/plugin-vue'
import { VantResolver } from '@vant/auto-import-resolver'
import components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'

export default defineConfig({
  plugins: [vue(), components({ resolvers: [VantResolver()], dirs: [], dts: false })],
  publicDir: 'app/static',
  environments: {
    client: { build: { outDir: 'dist/app' } },
    ssr: { build: { outDir: 'dist/cloud', rollupOptions: { input: 'cloud/main.ts' } } },
  },
})
