/** What menus and workbenches show of their tiles: those that the user may open, and what waits behind them. */
import { WAITING } from '#model/open.ts'
import type { RightsEntry } from '#model/rights.ts'
import type { MenuEntry } from '#model/table.ts'
import { emit } from '#app/kit/bus.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { zuvData } from '#app/common/request/request.ts'
import { isShown } from './rights.ts'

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

/**
 * Marks the menu tiles that the user may open, then puts the numbers of open items on them. A position for which nobody
 * has chosen rights yet holds an empty text.
 */
export function getLook(tiles: Tile[], matrix: RightsEntry[] | '' | undefined, fa: PageData) {
  for (const tile of tiles) {
    const entry = routeOfTile(tile)
    tile.look = !entry || isShown(matrix, entry.tbname)
  }
  void getNewCount(tiles, fa).catch(() => {})
  emit('getLook', tiles)
}

/** The newest count of the same tiles; an older one stops. */
const counts = new WeakMap<Tile[], Tile[]>()

async function getNewCount(tiles: Tile[], fa: PageData) {
  const counted = [...tiles]
  counts.set(tiles, counted)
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
    // what waits in the company before is no news about this one
    if (counts.get(tiles) !== counted || da[owner] !== id) return
    tile.count = data?.total ?? 0
  }
  emit('getNewCount', tiles)
}
