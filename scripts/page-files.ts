/** Gives app, server and tests the names of all page files, without loading the pages. */
import { readdirSync } from 'node:fs'
import type { Plugin } from 'vite'

const NAME = 'virtual:page-files'

/** Leaves out `data.ts`, and all files with a second dot in their name, such as tests and `samples.calc.ts`. */
const isPage = (file: string) => /^pages\/.*\/[^/.]+\.(ts|vue)$/.test(file) && !file.endsWith('/data.ts')

export function pageFiles(): Plugin {
  return {
    name: 'page-files',
    resolveId: (id) => (id === NAME ? `\0${NAME}` : undefined),
    load(id) {
      if (id !== `\0${NAME}`) return
      const files = readdirSync('app/pages', { recursive: true, encoding: 'utf8' })
      const pages = files.map((file) => `pages/${file.replaceAll('\\', '/')}`).filter(isPage)
      return `export default ${JSON.stringify(pages.sort())}`
    },
  }
}
