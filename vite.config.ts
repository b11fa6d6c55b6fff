import vue from '@vitejs/plugin-vue'
import { VantResolver } from '@vant/auto-import-resolver'
import components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import { compress } from './scripts/compress.ts'
import { devServer } from './scripts/dev-server.ts'
import { fileLoads } from './scripts/file-loads.ts'
import { iconFont } from './scripts/icon-font.ts'
import { iconFiles } from './scripts/icons.ts'
import { licences, noteLicences } from './scripts/licences/index.ts'
import { pageFiles } from './scripts/page-files.ts'
import { rpxUnit } from './scripts/rpx.ts'

/**
 * What most pages share comes in few files, so that a slow network is asked few times: what starts the app, the bar,
 * lists and forms. The first group that takes a module keeps it, with what it needs.
 */
const chunks = [
  { name: 'app', tags: ['$initial' as const] },
  { name: 'bar', test: /\/(navbar\.vue|answer\.ts|vant\/es\/(checkbox|composables))/ },
  { name: 'lists', test: /\/(list-master|ListPage|company-head)\.vue/ },
  { name: 'input', test: /vant\/es\/(field|cell)\// },
  { name: 'forms', test: /\/(edit-master|EditPage)\.vue/ },
  { name: 'readings', test: /\/pinyin-pro\// },
]

/** A new build takes the place of the last one when it is complete. */
const built = process.env.BUILD_FOLDER || 'dist'

/** Phones that get no newer web view any more; `scripts/oldest.test.ts` reads the build as they do. */
const OLDEST = ['chrome79', 'safari14']

export default defineConfig({
  plugins: [
    fileLoads(),
    pageFiles(),
    iconFiles(),
    iconFont(),
    noteLicences(),
    licences(),
    vue(),
    components({ resolvers: [VantResolver()], dirs: [], dts: false }),
    compress(),
    devServer(),
  ],
  worker: { plugins: () => [noteLicences()] },
  publicDir: 'app/static',
  css: { postcss: { plugins: [rpxUnit] } },
  environments: {
    client: {
      build: {
        outDir: `${built}/app`,
        // the charts, which only the pages that draw them load
        chunkSizeWarningLimit: 700,
        target: OLDEST,
        rolldownOptions: { checks: { pluginTimings: false }, output: { codeSplitting: { groups: chunks } } },
      },
    },
    ssr: {
      build: {
        outDir: `${built}/cloud`,
        copyPublicDir: false,
        target: 'node20',
        rollupOptions: { input: 'cloud/main.ts' },
      },
    },
  },
})
