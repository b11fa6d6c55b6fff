/** The route table and the check catalogue: the app's own, or the server's. */
import { ALL_COMPANIES } from '#model/request.ts'
import { setStorage } from '#app/kit/storage.ts'
import type { RouteEntry } from '#app/common/route/build.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'

/** Uses the given table; without one it loads the server's, which all companies share. */
async function useTable(name: 'routs' | 'checkFuns', field: 'pageRout' | 'checkFuns', given?: unknown[] | '') {
  if (given?.length) da[field] = given as any
  else {
    const query = { tbname: 'T_config', matchObj: { name, gid: ALL_COMPANIES }, projectObj: { gid: 0 }, pageSize: 20 }
    const [shared] = await rowsOf(query, { quiet: true })
    if (shared) da[field] = shared.content
  }
  setStorage(field, da[field])
  return da[field].length > 0
}

/** Sets the route table, which lists the app's pages and their tables. Resolves whether it has any entries. */
export const firstPage = (table: RouteEntry[] | '' = '') => useTable('routs', 'pageRout', table)

export const getfuns = (catalogue: unknown[] | '' = '') => useTable('checkFuns', 'checkFuns', catalogue)
