/** Makes the names of all page files known to app, server and tests, without loading the pages. */
import { readdirSync } from 'node:fs'
import type { Plugin } from 'vite'

const NAME = 'virtual:page-files'

/** Beside its pages a directory holds `data.ts`, and helpers and tests with a dotted name. */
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
