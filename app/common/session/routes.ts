/** The route table and the check catalogue: from the app's own build, from the phone, or from the back end. */
import { setStorage } from '#app/kit/storage.ts'
import type { RouteEntry } from '#app/common/route/build.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'

/** The back end keeps both documents by its own build; an app that brings its table need not ask. */
async function exchange(name: 'routs' | 'checkFuns', field: 'pageRout' | 'checkFuns', given?: unknown[] | '') {
  if (given?.length) da[field] = given as any
  else {
    const query = { tbname: 'T_config', matchObj: { name, gid: '1' }, projectObj: { gid: 0 }, pageSize: 20 }
    const [shared] = await rowsOf(query, true)
    if (shared) da[field] = shared.content
  }
  setStorage(field, da[field])
  return da[field].length > 0
}

/** With a table: uses it. Without one: fetches the shared one. True when there is a route table then. */
export const firstPage = (table: RouteEntry[] | '' = '') => exchange('routs', 'pageRout', table)

export const getfuns = (catalogue: unknown[] | '' = '') => exchange('checkFuns', 'checkFuns', catalogue)
