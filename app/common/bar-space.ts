import { da } from './data/da.ts'

/** The room above what a page's own bar shows. Everywhere the page itself begins below the phone's status bar. */
export const barSpace = () => (da.sysInfo.platform === 'android' ? 8 : 4)
