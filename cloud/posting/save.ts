/**
 * Saves a voucher with its lines, and moves stock, debts and balances. So that no two saves wait for each other, each
 * locks its rows in this order: the voucher, its lines, what they name, the partner, the number.
 */
import { now } from '#model/clock.ts'
import { GENERATED_KEY } from '#model/numbers.ts'
import { isUsed, refusalOf, SAVE_KEY, SAVED_AT } from '#model/posting.ts'
import { lateSaveKeys, NOT_STORED, RECORD_KEY, type Doc, type Filter } from '#model/request.ts'
import { linesOf, removedFrom, type Save, type Saved } from '#model/voucher.ts'
import { newId } from '#cloud/store/ids.ts'
import {
  claimKeys,
  insert,
  isUnchangedSince,
  saveKeyOf,
  lockRows,
  merge,
  Refusal,
  remove,
  update,
  type Database,
} from '#cloud/store/index.ts'
import { answerFor } from './answer.ts'
import { moveBalances } from './balances.ts'
import type { Clerk } from './clerk.ts'
import { fieldsOf, newFields } from './fields.ts'
import { rememberFormulas } from './formulas.ts'
import { removedLinesOf, matchLines, linesToStore, withItemIds, type Line } from './lines.ts'
import { lockItems } from './items.ts'
import { asKnownBefore, noteWhatStaysOpen, notesOnSave } from './notes.ts'
import { giveNumbers } from './numbers.ts'
import { askAboutSlips } from './questions.ts'
import { refuseRepeats } from './repeats.ts'
import { askBeforeSecondPayRun } from './second-pay-run.ts'
import { reckonPaidPieces } from './paid-pieces.ts'
import { refuseOtherPartners, refuseOvertaken, refuseSettled, refuseTaken, refuseRepeatedLines } from './refusals.ts'
import { moveStock } from './stock.ts'
import { lockLines, sumsOf } from './sums.ts'
import type { Voucher } from './vouchers.ts'

export async function saveVoucher(tx: Database, voucher: Voucher, sent: Save, clerk: Clerk): Promise<Saved> {
  const { saveKey, asks } = sent
  // keys of earlier saves of this form whose answers came late: it goes on from what these have stored
  const late = lateSaveKeys(sent.record)
  const own = late.map((key) => saveKeyOf(clerk, key))
  const isNew = !sent.record._id
  const correctsLateSave = !isNew && (await isUnchangedSince(tx, voucher.tbname, sent.record._id, own))
  const may = (right: 'add' | 'edit') => clerk.requireRight(right, voucher.tbname, sent.record)
  // a user who may only add can still ask for a lost answer, and correct what he has just added
  const writableRows =
    asks || correctsLateSave ? await may('edit').catch(() => may('add')) : await may(isNew ? 'add' : 'edit')
  const { _id, before, isDone } = await storedVoucher(tx, voucher, sent, clerk)
  if (asks && !isDone) throw new Refusal(NOT_STORED, 410)
  if (before && !isDone) refuseOvertaken(before, sent)

  const linesBefore = before ? await lockLines(tx, voucher, before) : []
  const lines = matchLines(linesOf(sent.record), linesBefore)
  refuseRepeatedLines(lines)
  const removed = voucher.storedLinesCanBeDeleted ? removedFrom(sent.record) : []
  const removedLines = removedLinesOf(lines, linesBefore, { uid: clerk.uid, late, removed })
  const items = await lockItems(tx, voucher, clerk, lines, removedLines)
  const saved = { lines: asKnownBefore(lines, sent), items, before: sent.record._id && before, sent: sent.record }
  // the save was done before, and the phone has lost the answer: it gets the same one again
  if (isDone) {
    const asNew = lines.map((line) => ({ ...line, stored: undefined }))
    const messages = [
      ...noteWhatStaysOpen(voucher, asNew, items),
      ...(await notesOnSave(tx, voucher, clerk, { ...saved, after: before! })),
    ]
    return answerFor({ sent, voucher: before!, lines, linesAfter: lines.map(({ stored }) => stored), items, messages })
  }

  // only changed fields are checked: a stored one may name a record that the user could not choose today
  await clerk.refuseForeignIds(voucher.tbname, [changesIn(before, sent.record)])
  await clerk.refuseForeignIds(
    voucher.lineTable,
    lines.map((line) => changesIn(line.stored, { ...line.sent, productId: line.itemId })),
  )
  const refusal = refusalOf({ ...sent.record, detail: withItemIds(lines) }, voucher)
  if (refusal) throw new Refusal(refusal, 422)
  await askBeforeSecondPayRun(tx, voucher, sent, clerk, lines, before)

  const linesAfter = linesToStore(lines, voucher, { sid: _id, saveKey, clerk, items })
  const known = new Set([...removedLines, ...lines.map(({ stored }) => stored)])
  // the form may have loaded only some of the lines: its sums are not the voucher's
  const all = [...linesAfter, ...linesBefore.filter((line) => !known.has(line))]
  const sums = all.length ? sumsOf(sent.record, voucher, all) : {}
  const record = { ...sent.record, ...sums }
  if (before) refuseSettled(voucher, before, record)
  if (voucher.due) refuseTaken(voucher, lines, linesAfter, items)
  refuseOtherPartners(voucher, lines, items, record, before)
  const hasNoLines = !all.length && (!before || linesBefore.length > 0)
  askAboutSlips(voucher, { lines, linesAfter, items, record, before, hasNoLines }, sent)
  await writeLines(tx, voucher, lines, linesAfter, removedLines)
  const touched = [...lines.flatMap(({ stored }) => stored ?? []), ...removedLines]
  const stockNotes = await moveStock(tx, voucher, items, touched, linesAfter)
  await rememberFormulas(tx, voucher, clerk, linesAfter)

  const posted = { detail: '', oldAccount: record.dueAmount ?? '', [SAVE_KEY]: saveKey, [SAVED_AT]: now() }
  const after: Doc = before
    ? { ...before, ...fieldsOf(record, voucher.columns), ...posted }
    : { ...newFields(record, voucher.columns, clerk), ...posted, _id }
  const messages = [
    ...noteWhatStaysOpen(voucher, lines, items),
    ...stockNotes,
    ...(await notesOnSave(tx, voucher, clerk, { ...saved, after })),
    ...(await reckonPaidPieces(tx, voucher, clerk.gid, lines)),
    ...(await moveBalances(tx, voucher, clerk.gid, before, after)),
  ]
  if (before) await change(tx, voucher, after, writableRows)
  else await add(tx, voucher, after, record[GENERATED_KEY])
  await refuseRepeats(tx, voucher.tbname, [before ? changesIn(before, after) : after])
  // a claim with lines is for money that is spent already: only one without lines needs an approval
  if ((isNew || correctsLateSave) && !lines.length) await clerk.askApproval(voucher.tbname, _id)
  const reopened = before && (await clerk.askApprovalAgain(voucher.tbname, before))
  return answerFor({ sent, voucher: { ...after, ...reopened }, lines, linesAfter, items, messages })
}

/** Finds the voucher if this form has stored it before. With `isDone` this very save did, and its answer got lost. */
async function storedVoucher(tx: Database, { tbname }: Voucher, { record, saveKey }: Save, clerk: Clerk) {
  const formKey = !record._id && record[RECORD_KEY]
  const [keyOfSave, keyOfForm] = [saveKey, formKey || saveKey].map((key) => saveKeyOf(clerk, key))
  const wish: string = record._id || newId()
  const claims = await claimKeys(tx, tbname, new Map([keyOfSave!, keyOfForm!].map((key) => [key, wish])))
  const { _id, isNew } = claims.get(keyOfForm!)!
  if (isNew && !record._id) return { _id, isDone: false }
  const [before] = await lockRows(tx, tbname, [_id])
  if (before?.gid !== clerk.gid) throw new Refusal('记录不存在或已被删除！', 404)
  return { _id, before, isDone: !claims.get(keyOfSave!)!.isNew }
}

async function writeLines(tx: Database, { lineTable }: Voucher, lines: Line[], after: Doc[], removedLines: Doc[]) {
  if (removedLines.some(isUsed)) throw new Refusal('不能删除已经被使用的记录', 409)
  if (removedLines.length) await remove(tx, lineTable, { _id: { $in: removedLines.map(({ _id }) => _id) } })
  const isStored = (_: Doc, at: number) => Boolean(lines[at]!.stored)
  await merge(tx, lineTable, after.filter(isStored))
  const added = after.filter((line, at) => !isStored(line, at))
  if (added.length) await insert(tx, lineTable, added)
}

const changesIn = (before: Doc = {}, { _id, gid, ...after }: Doc): Doc => ({
  ...Object.fromEntries(Object.entries(after).filter(([field, value]) => value !== before[field])),
  _id,
  gid,
})

async function change(tx: Database, { tbname }: Voucher, record: Doc, rows: Filter) {
  if (!(await update(tx, tbname, { _id: record._id }, record, { rows }))) throw new Refusal('权限不足')
}

/** The number comes last: colleagues who need one wait from here to the end of the transaction. */
async function add(tx: Database, voucher: Voucher, record: Doc, generated: unknown) {
  const numbers = await giveNumbers(
    tx,
    voucher,
    record.gid,
    { ...record, [GENERATED_KEY]: generated },
    { fillsReadOnly: true },
  )
  await insert(tx, voucher.tbname, [Object.assign(record, numbers)])
}
