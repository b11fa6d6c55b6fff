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

/** The code that most pages share is built into a few files, since each request takes long in a slow network. */
const chunks = [
  // a module goes into the first of these files that fits
  { name: 'app', tags: ['$initial' as const] },
  { name: 'bar', test: /\/(navbar\.vue|answer\.ts|vant\/es\/(checkbox|composables))/ },
  { name: 'lists', test: /\/(list-master|ListPage|company-head)\.vue/ },
  { name: 'input', test: /vant\/es\/(field|cell)\// },
  { name: 'forms', test: /\/(edit-master|EditPage)\.vue/ },
  { name: 'readings', test: /\/pinyin-pro\// },
]

const built = process.env.BUILD_FOLDER || 'dist'

/** Some phones can't get later browsers than these. `scripts/oldest.test.ts` finds syntax that is too new for them. */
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
        // in KB: the charts are larger than the usual limit, but few pages load them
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
