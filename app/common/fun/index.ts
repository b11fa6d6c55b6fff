/** `fun`: the shared library as every page has it. Its files, and components, import each other's functions by name. */
import * as columns from './columns.ts'
import * as company from './company.ts'
import { calculateFormula } from './convert.ts'
import { setExcelOut } from './export.ts'
import { getFriend, receive } from './friends.ts'
import * as keepAlive from './keep-alive.ts'
import * as page from './page.ts'
import * as phone from './phone.ts'
import * as print from './print.ts'
import * as request from './request.ts'
import * as rights from './rights.ts'
import * as routes from './routes.ts'
import * as share from './share.ts'
import { getdataOld, setRows, setStorage, upOldData } from './sheetRows.ts'
import { setSave } from './setSave.ts'
import * as socket from './socket.ts'
import * as sounds from './sounds.ts'
import * as startup from './startup.ts'
import { ready } from './ready.ts'
import { UpdateAll } from './updateAll.ts'

export default {
  ...request,
  ...routes,
  ...page,
  ...company,
  ...columns,
  ...rights,
  ...startup,
  ...phone,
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
  setSave,
  UpdateAll,
  getdataOld,
  setRows,
  setStorage,
  upOldData,
}
