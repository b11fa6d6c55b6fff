/** The user deletes rows of a spreadsheet page, or all records. Before, he is told how many other records use them. */
import type { Doc } from '#model/request.ts'
import { erase, unused, usesOf } from '#app/common/record/erase.ts'
import { setSave } from '#app/common/record/setSave.ts'
import { MAYBE_STORED } from '#app/common/request/failure.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { describeRecords } from '#app/common/record/describe.ts'
import { emit } from '#app/kit/bus.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import { mayRemove, NO_RIGHT } from './locks.ts'
import { ownerFilter, recordOf } from './sheet.ts'
import type { Sheet } from './sheet.ts'
import { isMaybeStored } from './storing.ts'

const FAILED = '删除失败!'

export async function askToRemove(sheet: Sheet, rows: Cells[], content = '删除本行记录不可恢复，是否继续？') {
  if (!mayRemove(sheet.fa) && rows.some((row) => storedRows.has(row))) return toast(NO_RIGHT)
  const records = rows.map((row) => recordOf(sheet, row))
  const ids = rows.flatMap((row) => storedRows.get(row)?.record._id ?? [])
  const uses = ids.length ? await usesOf(sheet.fa, { _id: { $in: ids } }) : ''
  if (uses === undefined) return
  const doubt = rows.some((row) => isMaybeStored(sheet, row)) && MAYBE_STORED
  const loses = [describeRecords(records, sheet.fa), uses, doubt].filter(Boolean).join('\n')
  if (await modal({ title: '提示', content, loses })) await waitFor(removeRows(sheet, rows), '正在删除')
}

/** Deletes the records of the rows, and takes the rows off the sheet. A row that was never saved has no record. */
async function removeRows(sheet: Sheet, rows: Cells[]) {
  const removedRows: Cells[] = []
  const isStored = rows.some((row) => storedRows.has(row))
  for (const row of rows) {
    const record = storedRows.get(row)?.record
    if (record && !(await remove(sheet, record))) break
    removedRows.push(row)
  }
  if (!removedRows.length) return
  sheet.grid!.remove(removedRows)
  if (isStored) emit('listEvent')
  if (isStored && removedRows.length === rows.length) toast('删除成功!')
}

/** Deletes all records that are not marked as used, also unloaded ones. Returns true if the sheet must load anew. */
export async function removeAll(sheet: Sheet): Promise<boolean> {
  const { fa } = sheet
  if (!fa.tbname || !fa.optionid) return false
  if (!mayRemove(fa)) {
    toast(NO_RIGHT)
    return false
  }
  const name = fa.tb_options!.tbname
  const uses = await usesOf(fa, unused)
  if (uses === undefined) return false
  const loses = [await countAll(sheet), uses].filter(Boolean).join('\n')
  if (!(await modal({ title: '提示', content: `删除<${name}> 全部记录不可恢复，是否继续？`, loses }))) return false
  const { areAllGone, isAnyGone } = await waitFor(hasLines(sheet) ? removeEach(sheet) : removeAtOnce(sheet), '正在删除')
  // if all records are marked as used, the server deletes none of them, and reports no error
  const areAllKept = !isAnyGone && sheet.grid!.options.data.some((row) => storedRows.has(row))
  toast(areAllGone && !areAllKept ? '删除成功!' : FAILED)
  if (!areAllGone && !isAnyGone) return false
  emit('listEvent')
  return true
}

const MOST_COUNTED = 500

async function countAll(sheet: Sheet): Promise<string> {
  const matchObj = { ...ownerFilter(sheet), ...unused }
  const datar = { tbname: sheet.fa.tbname, M_action: 'ChaXunCount' as const, matchObj, page: 1, pageSize: MOST_COUNTED }
  const total = (await zuvData({ datar }).catch(() => undefined))?.total
  return total === undefined ? '' : `共 ${total}${total < MOST_COUNTED ? '' : '+'} 条`
}

const hasLines = ({ fa }: Sheet) => fa.tb_options!.columns.some(({ type }) => type === 'cardArray')

type Removed = { areAllGone: boolean; isAnyGone: boolean }

async function removeAtOnce(sheet: Sheet): Promise<Removed> {
  const matchObj = { ...ownerFilter(sheet), ...unused }
  const reply = await zuvData({ datar: { tbname: sheet.fa.tbname, M_action: 'ShanChu', matchObj } }).catch(() => false)
  return { areAllGone: Boolean(reply), isAnyGone: Boolean(reply && reply.affectedDocs) }
}

async function removeEach(sheet: Sheet): Promise<Removed> {
  const failed: string[] = []
  let isAnyGone = false
  for (;;) {
    const records = await rowsOf({
      tbname: sheet.fa.tbname,
      matchObj: { ...ownerFilter(sheet), ...unused, _id: { $nin: failed } },
      projectObj: { f_ids: 0 },
    }).catch(() => null)
    if (!records?.length) return { areAllGone: Boolean(records) && !failed.length, isAnyGone }
    for (const record of records)
      if (await remove(sheet, record)) isAnyGone = true
      else failed.push(record._id)
  }
}

/** Returns false if the record stays: the user has been told why. */
async function remove(sheet: Sheet, record: Doc): Promise<boolean> {
  if (Number(record.used)) {
    toast('不能删除已经被使用的记录，')
    return false
  }
  // the server deletes the record with its lines, and corrects stock and balances, in one step
  if (hasLines(sheet)) return Boolean(await setSave(sheet.fa, { ...record }, 'delete').catch(() => undefined))
  return erase(sheet.fa, record._id).catch(() => false)
}
