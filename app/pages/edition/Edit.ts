import { now } from '#model/clock.ts'
import manifest from '#app/manifest.ts'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

/** A new version starts as a description of the running one. */
const running = () => ({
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

export default editPage(data, {
  save: 'checked',
  start(fa, opid) {
    if (opid === 'id') Object.assign(fa.Col, running())
  },
})
