/** Tiles on the home tab and the workbench lead to the app's lists. Some also show how many records are unpaid. */
import { WAITING } from '#model/open-records.ts'
import type { RightsEntry } from '#model/rights.ts'
import type { MenuEntry } from '#model/table.ts'
import { emit } from '#app/kit/bus.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { zuvData } from '#app/common/request/request.ts'
import { isInMenus } from './rights.ts'

export interface Tile extends MenuEntry {
  /** The tab of the workbench. */
  type?: string
  look?: boolean
  count?: number
}

const routeOfTile = (tile: Tile) => {
  const route = tile.url.split('?')[0]!.split('/').slice(1, -1).join('/')
  return da.pageRout ? da.pageRout.find((entry) => entry.route === route) : undefined
}

/** Marks the tiles that the user may open, then counts their open items. `matrix`: his position's rights, if any. */
export function getLook(tiles: Tile[], matrix: RightsEntry[] | '' | undefined, fa: PageData) {
  for (const tile of tiles) {
    const entry = routeOfTile(tile)
    tile.look = !entry || isInMenus(matrix, entry.tbname)
  }
  void getNewCount(tiles, fa).catch(() => {})
  emit('getLook', tiles)
}

/** The tiles of each page that are being counted. When the user opens the page again, the earlier count stops. */
const beingCounted = new WeakMap<Tile[], Tile[]>()

async function getNewCount(tiles: Tile[], fa: PageData) {
  const counted = [...tiles]
  beingCounted.set(tiles, counted)
  const owner = fa.mainID === 'uid' ? 'uid' : 'gid'
  const id = da[owner]
  for (const tile of counted) {
    if (!tile.look || !tile.cardTbname || !routeOfTile(tile)?.tbname) continue
    const data = await zuvData({
      datar: {
        tbname: tile.cardTbname,
        M_action: 'ChaXunCount',
        matchObj: { ...WAITING, [owner]: id },
        projectObj: { f_ids: 0 },
      },
      quiet: true,
    })
    if (beingCounted.get(tiles) !== counted || da[owner] !== id) return
    tile.count = data?.total ?? 0
  }
  emit('getNewCount', tiles)
}
