/** By a share link a visitor sees the shared records, their lines, and the cards that these lines show. */
import { describedFields, lineTableAt, placeOf, placesOf, sharedFields } from '#app/tables.ts'
import { cardColumn, isOnNestedCard } from '#model/cards.ts'
import { now } from '#model/clock.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import { findOne, read, type Database, type View } from '#cloud/store/index.ts'

const SHARES = 'T_share'

/** Returns undefined for a table that the link does not open, and after the share has ended. */
export async function viewByLink(db: Database, _id: string, tbname: string): Promise<View | undefined> {
  const lasting = { _id, endDate: { $gt: now() } }
  if (tbname === SHARES) return { rows: lasting }
  const share = await findOne(db, SHARES, lasting)
  // shared sums are stored in the share itself, so its link opens no records
  if (!share || share.rows) return undefined
  const view = await viewOfShare(db, share, tbname)
  if (!view) return undefined
  const described = describedFields(tbname)
  const rules = [
    (field: string) => described.has(field),
    view.shows ?? (() => true),
    ...[share.tbname, tbname].map(sharedFields),
  ]
  return { ...view, shows: (field) => rules.every((allows) => allows(field)) }
}

async function viewOfShare(db: Database, share: Doc, tbname: string): Promise<View | undefined> {
  if (tbname === share.tbname) return { rows: { _id: { $in: share.dataIds }, ...ofSharingCompany(tbname, share) } }
  for (const { route } of placesOf(share.tbname)) {
    const lines = lineTableAt(route)
    const view = lines && (await viewOfLines(db, lines, share, tbname))
    if (view) return view
  }
  return undefined
}

/** Finds records only in the company that shares them. Personal records belong to no company. */
export const ofSharingCompany = (tbname: string, { gid }: Doc): Filter =>
  placeOf(tbname)?.data.mainID === 'uid' ? {} : { gid }

async function viewOfLines(db: Database, lines: TableData, share: Doc, tbname: string): Promise<View | undefined> {
  const { gid } = share
  let [table, rows]: [TableData | undefined, Filter] = [lines, { sid: { $in: share.dataIds }, gid }]
  if (tbname === lines.tbname) return { rows }
  // Delivery lines refer to goods. Lines of piece work refer to delivery lines, and reach the goods in two steps.
  for (const types of [['cardObj', 'cardArray'], ['cardObj']]) {
    const referred = referredBy(table, types)
    if (!referred) return undefined
    rows = { _id: { $in: await referencesOf(db, table.tbname, rows) }, gid }
    if (tbname === referred.tbname) return { rows, shows: (field) => cardFields(referred).has(field) }
    table = referred
  }
  return undefined
}

function referredBy({ tb_options }: TableData, types: string[]): TableData | undefined {
  const column = cardColumn(tb_options?.columns ?? [], ...types)
  return column?.cardTbname ? placeOf(column.cardTbname)?.data : undefined
}

async function referencesOf(db: Database, tbname: string, matchObj: Filter): Promise<string[]> {
  const projectObj = { productId: 1, _id: 0 }
  const { data } = await read(db, { tbname, M_action: 'ChaXunSum', matchObj, projectObj }, async () => ({ rows: {} }))
  return [...new Set(data!.map(({ productId }) => productId).filter((id) => typeof id === 'string' && id !== ''))]
}

/** The fields on the card, and the reference that leads to the next card. */
const cardFields = ({ tb_options }: TableData) =>
  new Set(['productId', ...tb_options!.listMode.filter((_, at) => isOnNestedCard(at)).map(({ colname }) => colname)])
