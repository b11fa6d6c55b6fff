/** Makes the initials of table names known to the app without the readings of all characters, which weigh a lot. */
import { runnerImport } from 'vite'
import type { Plugin } from 'vite'

const NAME = 'virtual:table-initials'

export function tableInitials(): Plugin {
  return {
    name: 'table-initials',
    resolveId: (id) => (id === NAME ? `\0${NAME}` : undefined),
    async load(id) {
      if (id !== `\0${NAME}`) return
      const { module } = await runnerImport<{ default: object }>('./scripts/initials/spelt.ts', { logLevel: 'error' })
      return `export default ${JSON.stringify(module.default)}`
    },
  }
}
