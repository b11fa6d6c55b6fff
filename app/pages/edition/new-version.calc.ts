/*
 * Prefills a new version's record from the app's manifest. Being a function, it reads the clock at
 * each call.
 */
import { now } from '#model/clock.ts'
import manifest from '#app/manifest.ts'

export const newVersion = () => ({
  appName: manifest.name,
  platformType: 'android',
  versionName: manifest.versionName,
  appid: manifest.appid,
  versionCode: manifest.versionCode,
  repairBugs: ['修复了已知bug'],
  addModules: ['增加了功能1', '增加了功能2'],
  newest: '1',
  register_date: now(),
  up_time: now(),
})
