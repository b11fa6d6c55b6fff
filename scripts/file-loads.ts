/** The built app loads its own files with its own patience, and not with the build's. */
import type { Plugin } from 'vite'

const LOADER = '\0vite/preload-helper.js'

/** The second name is called where the module is not taken as it is: its factory makes what goes on with it. */
const ours = `
  import { arrive } from '/app/kit/arrive.ts'
  export { arrive as __vitePreload }
  export const __vitePreloadThunk = (factory, names) => arrive(factory, names).then((next) => next?.())`

export const fileLoads = (): Plugin => ({
  name: 'file-loads',
  apply: 'build',
  enforce: 'pre',
  load: (id) => (id === LOADER ? ours : undefined),
  config: () => ({
    build: {
      modulePreload: {
        // a file that needs no others is named, too
        resolveDependencies: (file, needed, { hostType }) => (hostType === 'js' && !needed.length ? [file] : needed),
      },
    },
  }),
})
