/** Puts the icons as drawings into the app's code: they appear with the page, without a request. */
import type { Plugin } from 'vite'
import { drawIcons } from './pictures/icons.js'

const NAME = 'virtual:icons'

export const iconFiles = (): Plugin => ({
  name: 'icons',
  resolveId: (id) => (id === NAME ? `\0${NAME}` : undefined),
  load: (id) => (id === `\0${NAME}` ? `export default ${JSON.stringify(drawIcons())}` : undefined),
})
