/** The workbench: the modules that the user may open, as tiles in tabs. Badges say how many records wait there. */
import { tileTabs } from '#app/words/menus.ts'
import type { TileTab } from '#app/words/menus.ts'
import { ready } from '#app/common/page/ready.ts'
import { ownMatrix } from '#app/common/page/rights.ts'
import { getLook, type Tile } from '#app/common/page/tiles.ts'
import type { List } from './list.ts'

const [TO_DO] = tileTabs

export const tilesOf = (tiles: Tile[], tab: TileTab) =>
  tiles.filter((tile) => tile.look && (tab === TO_DO ? tile.cardTbname : tile.type === tab))

/** Numbers up to 1989 are shown in full. This is intended. */
const FIRST_SHORTENED = 1990

export const badgeOf = (count = 0) => (count < FIRST_SHORTENED ? String(count || '') : '99+')

export function showTiles(list: List) {
  ready(list.$life, 'routes', () => getLook(list.tbData as Tile[], ownMatrix(), list.fa))
  list.gridShow = true
  list.$life.once('getNewCount', () => (list.angleShow = true))
}
