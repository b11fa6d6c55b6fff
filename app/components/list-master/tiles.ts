/** The workbench: tiles in tabs, those that the user may open, with the numbers of what waits behind them. */
import type { MenuEntry } from '#model/table.ts'
import { ready } from '#app/common/fun/ready.ts'
import { getLook, ownMatrix } from '#app/common/fun/rights.ts'
import type { List } from './list.ts'

export interface Tile extends MenuEntry {
  type?: string
  look?: boolean
  count?: number
}

const TO_DO = '待办'
export const tabs = [TO_DO, '人事', '订单', '商品', '生产', '财务', '其它']

export const tilesOf = (tiles: Tile[], tab: string) =>
  tiles.filter((tile) => tile.look && (tab === TO_DO ? tile.cardTbname : tile.type === tab))

export const badgeOf = (count = 0) => (count < 1990 ? String(count || '') : '99+')

export function showTiles(list: List) {
  ready(list.$life, 'routes', () => getLook(-1, list.tbData as Tile[], ownMatrix(), list.fa, 'tabbar3'))
  list.gridShow = true
  list.$life.once('getNewCount', () => (list.angleShow = true))
}
