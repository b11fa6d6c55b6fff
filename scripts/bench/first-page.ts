/** How much compressed script a new user loads before he sees the sign-in page. */
import { gzipSync } from 'node:zlib'
import { build, type Rollup } from 'vite'

const PAGE = '/app/pages/tabbar/tabbar-5/login/login.vue'
const MOST_KB = 200

const built = (await build({ logLevel: 'error', build: { write: false } })) as Rollup.RollupOutput
const chunks = new Map(built.output.flatMap((one) => (one.type === 'chunk' ? [[one.fileName, one] as const] : [])))
const loaded = new Set<string>()

function load(name: string) {
  if (loaded.has(name)) return
  loaded.add(name)
  chunks.get(name)?.imports.forEach(load)
}

const first = [...chunks.values()].filter((one) => one.isEntry || one.facadeModuleId?.endsWith(PAGE))
if (first.length !== 2) throw new Error('the sign-in page was not found in the build')
for (const { fileName } of first) load(fileName)
const size = [...loaded].reduce((sum, name) => sum + gzipSync(chunks.get(name)!.code).length, 0) / 1024
console.log(`sign-in page: ${size.toFixed(0)} KB of script in ${loaded.size} files; at most ${MOST_KB} KB`)
