/** The built app loads its files by `loadFiles`, which tries again in a weak network, and not by Vite's own loader. */
import type { Plugin } from 'vite'

const LOADER = '\0vite/preload-helper.js'

/** `__vitePreloadThunk` also runs the code that needs the loaded modules: `factory` returns it as a function. */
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
        // for a file that needs no others Vite lists nothing, but `loadFiles` has to fetch the file itself
        resolveDependencies: (file, needed, { hostType }) => (hostType === 'js' && !needed.length ? [file] : needed),
      },
    },
  }),
})
