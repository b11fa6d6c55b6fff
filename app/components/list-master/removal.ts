/** The user deletes records in a list. The app asks him first, and says how many other records use them. */
import type { Doc } from '#model/request.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { erase, usesOf } from '#app/common/record/erase.ts'
import { setSave } from '#app/common/record/setSave.ts'
import { describeRecords } from '#app/common/record/describe.ts'
import { modal, toast, waitFor, type Say } from '#app/kit/dialogs.ts'
import { isFriendList, ignoreToldFailure } from './list.ts'
import type { List } from './list.ts'
import { fillUp } from './loads.ts'

export const IN_USE = '不能删除已经被使用的记录，'

export async function onDelete(list: List, row: Doc) {
  const loses = await lossInWords(list, [row])
  if (loses === undefined) return
  if (await modal({ title: '提示', content: '是否要删除对应数据', loses })) await batchDelete(list, [row])
}

/** Says what will be lost. Returns undefined if the server gives no answer, or does not allow the deletion. */
export async function lossInWords({ fa }: List, rows: Doc[]): Promise<string | undefined> {
  const uses = await usesOf(fa, { _id: { $in: rows.map(({ _id }) => _id) } })
  return uses === undefined ? undefined : [describeRecords(rows, fa), uses].filter(Boolean).join('\n')
}

/** Deletes from the bottom up, so that each message can name the row by the number that the user saw. */
export async function batchDelete(list: List, rows: Doc[]) {
  const deleteAll = async (showSign: Say) => {
    for (const row of [...rows].reverse()) {
      showSign()
      await toDelete(list, row)
    }
  }
  await waitFor((showSign) => ignoreToldFailure(() => deleteAll(showSign)), '正在删除')
  await fillUp(list)
}

async function toDelete(list: List, row: Doc): Promise<boolean> {
  if (!row._id) return false
  if (Number(row.used)) return refuse(IN_USE)
  const place = list.tbData.findIndex((one) => one._id === row._id)
  // the server deletes the record with its lines, and corrects stock and balances, in one step
  const isDeleted = list.fa.detail?.tbname ? await setSave(list.fa, row, 'delete') : await erase(list.fa, row._id)
  if (!isDeleted) return false
  list.$emit('mainEvent', [place, 'delete', deepCopy(row), ''])
  takeOut(list, row)
  toast(`第${place + 1}项删除成功!`)
  return true
}

const refuse = (text: string) => {
  toast(text)
  return false
}

/** Takes a deleted or settled row off the list. All rows behind it move up, also those that are not loaded yet. */
export function takeOut(list: List, { _id }: Doc) {
  list.tbData = list.tbData.filter((row) => row._id !== _id)
  list.end = Math.max(list.end - 1, list.from)
  if (isFriendList(list)) da.friendList = (da.friendList || []).filter((friend) => friend._id !== _id)
}
