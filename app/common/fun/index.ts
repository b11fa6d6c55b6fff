/**
 * Every page has these functions as `this.fun`, but no page calls them that way: pages import what they call. So a new
 * function need not be added here.
 */
import * as columnSettings from '#app/common/page/column-settings.ts'
import * as company from '#app/common/session/company.ts'
import { calculateFormula } from '#app/common/record/convert.ts'
import { setExcelOut } from '#app/common/paper/export.ts'
import { getFriend, receive } from '#app/common/chat/friends.ts'
import * as keepAlive from '#app/common/chat/keep-alive.ts'
import * as friendCache from '#app/common/chat/friend-cache.ts'
import * as page from '#app/common/page/page.ts'
import * as phone from '#app/common/request/phone.ts'
import * as print from '#app/common/paper/print.ts'
import * as request from '#app/common/request/request.ts'
import * as rights from '#app/common/page/rights.ts'
import * as routes from '#app/common/session/routes.ts'
import * as share from '#app/common/session/share.ts'
import { getdataOld, setRows, setStorage, upOldData } from '#app/common/sheet/sheetRows.ts'
import { radioDefault } from '#app/common/record/default-mark.ts'
import { setSave } from '#app/common/record/setSave.ts'
import * as socket from '#app/common/chat/socket.ts'
import * as sounds from '#app/common/chat/sounds.ts'
import * as startup from '#app/common/session/startup.ts'
import { ready } from '#app/common/page/ready.ts'
import { UpdateAll } from '#app/common/record/updateAll.ts'

/**
 * Later entries win: a function named below the spreads replaces one of the same name from a
 * spread module, and a later module replaces an earlier one. A spread module brings in whatever it
 * exports, so a new export there becomes a member by itself, while modules imported by name give
 * only what is listed. The values are copied once, when this module runs. The spread modules must
 * have run by then: in a circle of imports, reading a `const` that is not set yet throws.
 */
export default {
  ...request,
  ...routes,
  ...page,
  ...company,
  ...columnSettings,
  ...rights,
  ...startup,
  ...phone,
  ...friendCache,
  ...print,
  ...share,
  ...socket,
  ...keepAlive,
  ...sounds,
  setExcelOut,
  ready,
  getFriend,
  receive,
  calculateFormula,
  radioDefault,
  setSave,
  UpdateAll,
  getdataOld,
  setRows,
  setStorage,
  upOldData,
}
