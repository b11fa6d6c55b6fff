/** Users also change vouchers, or only their lines, in a spreadsheet: the sums must follow the lines. */
import { toNumber } from '#model/amount.ts'
import { hasQuantities, isUsed, SAVE_KEY } from '#model/posting.ts'
import { lineAmounts } from '#model/piece-rate.ts'
import { isEmptyFilter, type Doc } from '#model/request.ts'
import { isPosted } from '#cloud/posting/lines.ts'
import { reckonPaidPieces } from '#cloud/posting/paid-pieces.ts'
import { settledAnew, reckonRests } from '#cloud/posting/rest.ts'
import { lockLines, sumsOf } from '#cloud/posting/sums.ts'
import { voucherOf, vouchers, type Voucher } from '#cloud/posting/vouchers.ts'
import { newId } from '#cloud/store/ids.ts'
import { count, find, lockRows, merge, Refusal } from '#cloud/store/index.ts'
import { targetsOf } from './targets.ts'
import { contentOf } from './ordinary.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'

/** Gives a voucher a new save key: a colleague who has it open must load it anew before he can save it. */
export const newSaveKey = () => ({ [SAVE_KEY]: newId() })

const SUMS = ['amount', 'discount', 'dueAmount']
export const FIGURES = ['quantity', 'unitPrice', 'amount']

/** One request can change up to this many vouchers. Colleagues can't save these until the request is done. */
const MOST_CHANGED = 100

function changesAny({ $push = {}, ...sent }: Doc, fields: string[]) {
  const isIn = (content: Doc) => fields.some((field) => field in content)
  // `$push` adds to a list, and these fields are no lists
  if (isIn(contentOf($push))) throw new Refusal('不能修改已经保存过的项。', 409)
  return isIn(sent)
}

const idsOf = (records: Doc[]): string[] => records.map(({ _id }) => _id)

async function recordsToChange(write: Write, most: number): Promise<Doc[]> {
  const { db, datar } = write
  if (isEmptyFilter(datar.matchObj)) return []
  const filter = await targetsOf(write)
  if ((await count(db, datar.tbname, filter)) > most) throw new Refusal(`一次最多修改${most}条记录`, 413)
  return find(db, datar.tbname, filter)
}

/**
 * Reckons a voucher's sums from its stored lines, since the sums in the user's spreadsheet may be hours old. If the
 * request changes a single voucher, the answer brings its new sums.
 */
export const withSumsOfLines: Writer = async (write, writeAsUsual) => {
  const { db, datar } = write
  const voucher = voucherOf(datar.tbname)!
  const content = contentOf(datar.contentObj)
  if (!changesAny(content, [...SUMS, voucher.partnerField ?? SUMS[0]!])) return writeAsUsual(write)
  const records = await recordsToChange(write, MOST_CHANGED)
  const lockedRecords = await lockRows(db, datar.tbname, idsOf(records))
  if (!lockedRecords.length) return writeAsUsual(write)
  let updated = 0
  const data: Doc[] = []
  for (const record of lockedRecords) {
    const lines = await lockLines(db, voucher, record)
    refuseOtherPartner(voucher, record, content, lines)
    const sums = lines.length ? sumsOf({ ...record, ...content }, voucher, lines) : undefined
    const one = { ...datar, matchObj: { ...datar.matchObj, _id: record._id }, contentObj: { ...content, ...sums } }
    const reply = await writeAsUsual({ ...write, datar: one })
    updated += reply.updated ?? 0
    if (sums && lockedRecords.length === 1) data.push(sums)
  }
  return { updated, ...(data.length && { data }) }
}

/** If a receipt settles a customer's debts, users can't put a different customer into it. */
function refuseOtherPartner({ partnerField: field, columns }: Voucher, record: Doc, sent: Doc, lines: Doc[]) {
  if (!field || !(field in sent) || sent[field] === record[field]) return
  if (lines.some((line) => line.productId && isPosted(line))) throw new Refusal(`不能修改 ${columns[0]!.title}`, 409)
}

/** For requests that change only the lines of a voucher, and not the voucher itself. */
export const updateVoucherSums: Writer = async (write, writeAsUsual) => {
  const { db, datar } = write
  const isNew = datar.M_action === 'TianJia'
  const content = isNew || datar.M_action === 'ShanChu' ? undefined : contentOf(datar.contentObj)
  if (content && !changesAny(content, FIGURES)) return writeAsUsual(write)
  const found = isNew ? [datar.contentObj ?? []].flat().map(contentOf) : await recordsToChange(write, 20 * MOST_CHANGED)
  // if a colleague is saving the voucher, this waits for him: a new line must stand below the lines that he saves
  const owners = await ownersOf(write, content ? found : found.filter(({ amount }) => toNumber(amount)))
  // the lines are read again, since that colleague may have changed them
  const lines = content ? await lockRows(db, datar.tbname, idsOf(found)) : []
  const reply = await writeAsUsual(write)
  if (content && !('amount' in content)) await updateLineAmounts(write, lines)
  const changes: [tbname: string, record: Doc][] = []
  for (const [voucher, owner] of owners) {
    const voucherLines = await lockLines(db, voucher, owner)
    if (content) {
      const oldLines = new Map(lines.filter(({ sid }) => sid === owner._id).map((line) => [line._id, line]))
      const newLines = voucherLines.filter(({ _id }) => oldLines.has(_id))
      if (voucher.due) await reckonRests(db, voucher, settledAnew(voucher, [...oldLines.values()], newLines))
      const changedLines = newLines.map((sent) => ({ stored: oldLines.get(sent._id), sent, itemId: '' }))
      await reckonPaidPieces(db, voucher, owner.gid, changedLines)
    }
    const sums = sumsOf(owner, voucher, voucherLines)
    if (Object.entries(sums).every(([field, value]) => toNumber(owner[field]) === value)) continue
    if (isUsed(owner)) throw new Refusal('本条记录已经被使用，不能修改。', 409)
    changes.push([voucher.tbname, { _id: owner._id, ...sums, ...newSaveKey() }])
  }
  if (!write.isTrialDeletion) for (const [tbname, record] of changes) await merge(db, tbname, [record])
  return reply
}

/** The vouchers of these lines, locked before the lines as in every save. */
async function ownersOf({ db, datar }: Write, lines: Doc[]) {
  const companies = new Map(lines.map(({ sid, gid }) => [sid, gid]))
  const sids = [...companies.keys()].filter((sid) => typeof sid === 'string' && sid !== '')
  const owners: [Voucher, Doc][] = []
  for (const voucher of sids.length ? vouchers.filter(({ lineTable }) => lineTable === datar.tbname) : [])
    for (const owner of await lockRows(db, voucher.tbname, sids))
      if (owner.gid === companies.get(owner._id)) owners.push([voucher, owner])
  if (owners.length > MOST_CHANGED) throw new Refusal(`一次最多修改${MOST_CHANGED}条记录`, 413)
  return owners
}

async function updateLineAmounts({ db, datar: { tbname } }: Write, changedLines: Doc[]) {
  const { lineColumns, isPieceWork } = vouchers.find(({ lineTable }) => lineTable === tbname)!
  if (!hasQuantities(lineColumns)) return
  const columns = lineColumns.map(({ id }) => id)
  const lines = await lockRows(db, tbname, idsOf(changedLines))
  await merge(
    db,
    tbname,
    lines.map((line) => ({ _id: line._id, ...lineAmounts(line, columns, isPieceWork) })),
  )
}
