/** The app's routes, and the checks of its forms. */
export { keptByServer as default } from './rules/shared.ts'
