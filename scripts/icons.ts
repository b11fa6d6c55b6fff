/** Gives the app its icons as drawings within its own code: they are there with the page, and need no request. */
import type { Plugin } from 'vite'
import { drawIcons } from './pictures/icons.js'

const NAME = 'virtual:icons'

export const iconFiles = (): Plugin => ({
  name: 'icons',
  resolveId: (id) => (id === NAME ? `\0${NAME}` : undefined),
  load: (id) => (id === `\0${NAME}` ? `export default ${JSON.stringify(drawIcons())}` : undefined),
})
