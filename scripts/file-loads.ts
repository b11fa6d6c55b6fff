/** The built app loads its files by `loadFiles`, which tries again in a weak network, and not by Vite's own loader. */
import type { Plugin } from 'vite'

const LOADER = '\0vite/preload-helper.js'

/** Vite turns `import(file).then(use)` into `__vitePreloadThunk(() => import(file).then((it) => () => use(it)), …)`. */
const loader = `
  import { loadFiles } from '/app/kit/load-files.ts'
  export { loadFiles as __vitePreload }
  export const __vitePreloadThunk = (factory, names) => loadFiles(factory, names).then((next) => next?.())`

export const fileLoads = (): Plugin => ({
  name: 'file-loads',
  apply: 'build',
  enforce: 'pre',
  load: (id) => (id === LOADER ? loader : undefined),
  config: () => ({
    build: {
      modulePreload: {
        // Vite gives an empty list if a file needs no others. `loadFiles` still has to fetch that one file.
        resolveDependencies: (file, needed, { hostType }) => (hostType === 'js' && !needed.length ? [file] : needed),
      },
    },
  }),
})
