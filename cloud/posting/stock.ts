/** Saving or deleting a voucher changes the stock of goods, and the unpaid part of debts and piece work. */
import { difference, plain, sum, toNumber } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import { COUNTED_AT, movedStock, POSTED, TOO_MUCH } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { merge, Refusal, valuesInUse, type Database } from '#cloud/store/index.ts'
import { isPosted, ofCompanies } from './lines.ts'
import { settledAnew, restsOf } from './rest.ts'
import { lineTablesOn, type Voucher } from './vouchers.ts'

/** The caller has locked the items, and stored `linesAfter`. Returns messages for the user. */
export async function moveStock(
  tx: Database,
  voucher: Voucher,
  items: Map<string, Doc>,
  linesBefore: Doc[],
  linesAfter: Doc[],
): Promise<string[]> {
  const { sign, itemTable } = voucher
  if (!sign) return []
  const [movedBefore, movedAfter] = [postedOn(linesBefore), postedOn(linesAfter)]
  // users can delete an article once no stored line names it
  const itemsNoLongerNamed = [...movedBefore.keys()].flatMap((id) => (!movedAfter.has(id) && items.get(id)) || [])
  const stillNamed = await idsOnOtherLines(tx, voucher, itemsNoLongerNamed)
  const settledItems = voucher.due
    ? settledAnew(voucher, linesBefore, linesAfter).flatMap((id) => items.get(id) ?? [])
    : []
  const rests = await restsOf(tx, voucher, settledItems)
  const [includedBefore, includedAfter] = [linesBefore, linesAfter].map((lines) =>
    postedOn(includedInCount(lines, items)),
  )
  const changes: Doc[] = []
  const wrongCounts: string[] = []
  for (const id of new Set([...movedBefore.keys(), ...movedAfter.keys()])) {
    const record = items.get(id)
    const existCount =
      record && movedStock(record.existCount, difference(movedAfter.get(id), movedBefore.get(id)), sign)
    if (existCount === undefined) continue
    if (Math.abs(existCount) >= TOO_MUCH && Math.abs(existCount) > Math.abs(toNumber(record!.existCount)))
      throw new Refusal('操作被取消，存量超限', 422)
    if (existCount < 0 && runsOut(voucher, record!, existCount))
      throw new Refusal(
        `操作被取消，${record!.name}存量不足，只剩${toNumber(record!.existCount)}${record!.unit ?? ''}`,
        409,
      )
    const used = movedAfter.has(id) || stillNamed.has(id) ? 1 : 0
    const newFields = { existCount, used, ...(rests.has(id) && { rest: used ? rests.get(id) : null }) }
    if (Object.entries(newFields).some(([field, value]) => record![field] !== value))
      changes.push({ _id: id, ...newFields, moved_time: now() })
    if ((includedBefore!.get(id) ?? 0) !== (includedAfter!.get(id) ?? 0))
      wrongCounts.push(`${record!.name ?? ''}由${plain(record!.existCount)}变为${plain(existCount)}`)
    Object.assign(record!, newFields)
  }
  await merge(tx, itemTable, changes)
  return wrongCounts.length ? [`存量变动：${wrongCounts.join('、')}。商品在本单之后盘点或改过，请核对`] : []
}

/** Lines older than the last count of the goods. The count includes them, so changing them makes the stock wrong. */
const includedInCount = (lines: Doc[], items: Map<string, Doc>) =>
  lines.filter(({ productId, register_date }) => toNumber(register_date) < toNumber(items.get(productId)?.[COUNTED_AT]))

/** Colleagues may have sold the last pieces while this form was open. Goods without `isStatistics` never run out. */
const runsOut = ({ sign }: Voucher, { isStatistics, existCount }: Doc, newCount: number) =>
  sign === '-' && String(isStatistics) === '1' && newCount < toNumber(existCount)

function postedOn(lines: Doc[]): Map<string, number> {
  const quantities = new Map<string, number>()
  for (const line of lines.filter(isPosted))
    if (line.productId) quantities.set(line.productId, sum(quantities.get(line.productId), line.oldQuantity))
  return quantities
}

async function idsOnOtherLines(tx: Database, { itemTable, lineTable }: Voucher, records: Doc[]) {
  const found = new Set<string>()
  const ids = records.map(({ _id }) => _id)
  if (!ids.length) return found
  const posted = { ...POSTED, ...ofCompanies(records[0]!.gid) }
  for (const table of new Set([lineTable, ...lineTablesOn(itemTable)]))
    for (const id of await valuesInUse(tx, table, 'productId', ids, posted)) found.add(id)
  return found
}
