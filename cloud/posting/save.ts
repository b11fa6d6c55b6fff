/**
 * Saves a voucher with its lines, and moves stock, debts and balances. Each save locks in this order: the voucher, its
 * lines, the goods or debts on the lines, the partner, the number. Without this order two saves could block each other.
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
  keepMessages,
  saveKeyOf,
  lockRows,
  merge,
  messagesOf,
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
import { noteWhatStaysOpen, notesOnSave } from './notes.ts'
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
  // the keys of this form's earlier saves whose answers came late
  const lateKeys = lateSaveKeys(sent.record)
  const lateSaveKeysOfUser = lateKeys.map((key) => saveKeyOf(clerk, key))
  const isNew = !sent.record._id
  const correctsLateSave = !isNew && (await isUnchangedSince(tx, voucher.tbname, sent.record._id, lateSaveKeysOfUser))
  const may = (right: 'add' | 'edit') => clerk.requireRight(right, voucher.tbname, sent.record)
  // the right to add is enough to ask for the lost answer to a save, and to correct what that save has stored
  const writableRows =
    asks || correctsLateSave ? await may('edit').catch(() => may('add')) : await may(isNew ? 'add' : 'edit')
  const { _id, recordBefore, isDone } = await findStoredVoucher(tx, voucher, sent, clerk)
  if (asks && !isDone) throw new Refusal(NOT_STORED, 410)
  if (recordBefore && !isDone) refuseOvertaken(recordBefore, sent)

  const linesBefore = recordBefore ? await lockLines(tx, voucher, recordBefore) : []
  const lines = matchLines(linesOf(sent.record), linesBefore)
  refuseRepeatedLines(lines)
  const removedIds = voucher.storedLinesCanBeDeleted ? removedFrom(sent.record) : []
  const removedLines = removedLinesOf(lines, linesBefore, { uid: clerk.uid, lateKeys, removedIds })
  const items = await lockItems(tx, voucher, clerk, lines, removedLines)
  const keyOfSave = saveKeyOf(clerk, saveKey)
  // this save was done before, and its answer got lost: the phone gets one now, from what is stored
  if (isDone) {
    const messages = await messagesOf(tx, voucher.tbname, keyOfSave)
    const linesAfter = lines.map(({ stored }) => stored)
    return answerFor({ sent, voucher: recordBefore!, lines, linesAfter, items, messages })
  }

  // Only changed fields are checked: a voucher that already names a record of another company can still be saved.
  await clerk.refuseIdsOfOtherCompanies(voucher.tbname, [changesIn(recordBefore, sent.record)])
  await clerk.refuseIdsOfOtherCompanies(
    voucher.lineTable,
    lines.map((line) => changesIn(line.stored, { ...line.sent, productId: line.itemId })),
  )
  const refusal = refusalOf({ ...sent.record, detail: withItemIds(lines) }, voucher)
  if (refusal) throw new Refusal(refusal, 422)
  await askBeforeSecondPayRun(tx, voucher, sent, clerk, { lines, removedLines, recordBefore })

  const linesAfter = linesToStore(lines, voucher, { sid: _id, saveKey, clerk, items })
  const linesOnForm = new Set([...removedLines, ...lines.map(({ stored }) => stored)])
  // the server sums up all lines itself, since the form may have loaded only some of them
  const allLines = [...linesAfter, ...linesBefore.filter((line) => !linesOnForm.has(line))]
  const sums = allLines.length ? sumsOf(sent.record, voucher, allLines) : {}
  const record = { ...sent.record, ...sums }
  if (recordBefore) refuseSettled(voucher, recordBefore, record)
  if (voucher.due) refuseTaken(voucher, lines, linesAfter, items)
  refuseOtherPartners(voucher, lines, items, record, recordBefore)
  const hasNoLines = !allLines.length && (!recordBefore || linesBefore.length > 0)
  askAboutSlips(voucher, { lines, linesAfter, items, record, recordBefore, hasNoLines }, sent)
  await writeLines(tx, voucher, lines, linesAfter, removedLines)
  const changedLinesBefore = [...lines.flatMap(({ stored }) => stored ?? []), ...removedLines]
  const stockNotes = await moveStock(tx, voucher, items, changedLinesBefore, linesAfter)
  await rememberFormulas(tx, voucher, clerk, linesAfter)

  const fieldsOfSave = { detail: '', oldAccount: record.dueAmount ?? '', [SAVE_KEY]: saveKey, [SAVED_AT]: now() }
  const recordAfter: Doc = recordBefore
    ? { ...recordBefore, ...fieldsOf(record, voucher.columns), ...fieldsOfSave }
    : { ...newFields(record, voucher.columns, clerk), ...fieldsOfSave, _id }
  const savedForm = { lines, items, recordBefore: sent.record._id && recordBefore, recordAfter, sent: sent.record }
  const messages = [
    ...noteWhatStaysOpen(voucher, lines, items),
    ...stockNotes,
    ...(await notesOnSave(tx, voucher, clerk, savedForm)),
    ...(await reckonPaidPieces(tx, voucher, clerk.gid, lines)),
    ...(await moveBalances(tx, voucher, clerk.gid, recordBefore, recordAfter)),
  ]
  if (recordBefore) await updateVoucher(tx, voucher, recordAfter, writableRows)
  else await addVoucher(tx, voucher, recordAfter, record[GENERATED_KEY])
  await refuseRepeats(tx, voucher.tbname, [recordBefore ? changesIn(recordBefore, recordAfter) : recordAfter])
  // a claim with lines is for money that is already spent, and needs no approval
  if ((isNew || correctsLateSave) && !lines.length) await clerk.askApproval(voucher.tbname, _id)
  const fieldsOfNewApproval = recordBefore && (await clerk.askApprovalAgain(voucher.tbname, recordBefore))
  if (messages.length) await keepMessages(tx, voucher.tbname, keyOfSave, _id, messages)
  return answerFor({ sent, voucher: { ...recordAfter, ...fieldsOfNewApproval }, lines, linesAfter, items, messages })
}

/** Finds the voucher if it is stored already. `isDone`: this very save was done before, but its answer got lost. */
async function findStoredVoucher(tx: Database, { tbname }: Voucher, { record, saveKey }: Save, clerk: Clerk) {
  const formKey = !record._id && record[RECORD_KEY]
  const [keyOfSave, keyOfForm] = [saveKey, formKey || saveKey].map((key) => saveKeyOf(clerk, key))
  const wish: string = record._id || newId()
  const claims = await claimKeys(tx, tbname, new Map([keyOfSave!, keyOfForm!].map((key) => [key, wish])))
  const { _id, isNew } = claims.get(keyOfForm!)!
  if (isNew && !record._id) return { _id, isDone: false }
  const [recordBefore] = await lockRows(tx, tbname, [_id])
  if (recordBefore?.gid !== clerk.gid) throw new Refusal('记录不存在或已被删除！', 404)
  return { _id, recordBefore, isDone: !claims.get(keyOfSave!)!.isNew }
}

async function writeLines(tx: Database, { lineTable }: Voucher, lines: Line[], linesAfter: Doc[], removedLines: Doc[]) {
  if (removedLines.some(isUsed)) throw new Refusal('不能删除已经被使用的记录', 409)
  if (removedLines.length) await remove(tx, lineTable, { _id: { $in: removedLines.map(({ _id }) => _id) } })
  const isStored = (_: Doc, at: number) => Boolean(lines[at]!.stored)
  await merge(tx, lineTable, linesAfter.filter(isStored))
  const newLines = linesAfter.filter((line, at) => !isStored(line, at))
  if (newLines.length) await insert(tx, lineTable, newLines)
}

const changesIn = (before: Doc = {}, { _id, gid, ...after }: Doc): Doc => ({
  ...Object.fromEntries(Object.entries(after).filter(([field, value]) => value !== before[field])),
  _id,
  gid,
})

async function updateVoucher(tx: Database, { tbname }: Voucher, record: Doc, rows: Filter) {
  if (!(await update(tx, tbname, { _id: record._id }, record, { rows }))) throw new Refusal('权限不足')
}

/** The number comes last: from here until the transaction ends, a colleague who needs a number has to wait. */
async function addVoucher(tx: Database, voucher: Voucher, record: Doc, generated: unknown) {
  const numbers = await giveNumbers(
    tx,
    voucher,
    record.gid,
    { ...record, [GENERATED_KEY]: generated },
    { fillsReadOnly: true },
  )
  await insert(tx, voucher.tbname, [Object.assign(record, numbers)])
}
