/** The app's start and each sign-in set two lists: the table of the app's pages, and the catalogue of its checks. */
import { ALL_COMPANIES } from '#model/request.ts'
import { setStorage } from '#app/kit/storage.ts'
import type { RouteEntry } from '#app/common/route/build.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'

/** Uses the given list. If none is given, the app loads the list from the server. */
async function useList(name: 'routs' | 'checkFuns', field: 'pageRout' | 'checkFuns', given?: unknown[] | '') {
  if (given?.length) da[field] = given as any
  else {
    const query = { tbname: 'T_config', matchObj: { name, gid: ALL_COMPANIES }, projectObj: { gid: 0 }, pageSize: 20 }
    const [shared] = await rowsOf(query, { quiet: true })
    if (shared) da[field] = shared.content
  }
  setStorage(field, da[field])
  return da[field].length > 0
}

/** Sets the list of the app's pages, but opens no page. Returns whether the list has entries. */
export const firstPage = (table: RouteEntry[] | '' = '') => useList('routs', 'pageRout', table)

export const getfuns = (catalogue: unknown[] | '' = '') => useList('checkFuns', 'checkFuns', catalogue)
