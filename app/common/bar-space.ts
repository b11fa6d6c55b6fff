import { da } from './data/da.ts'

/** The pixels that a bar leaves free above its title. The phone's status bar does not count: pages begin below it. */
export const barSpace = () => (da.sysInfo.platform === 'android' ? 8 : 4)
