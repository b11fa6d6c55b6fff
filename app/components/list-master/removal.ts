/** Deleting rows: never what something else refers to, and gone from the list only when it is gone. */
import type { Doc } from '#model/request.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { fun } from '#app/common/fun/fun.ts'
import { rowsOf, zuvData } from '#app/common/fun/request.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { ownerOf } from './list.ts'
import type { List } from './list.ts'

export async function onDelete(list: List, row: Doc) {
  if (list.isLoad === 'loading') return toast('请稍后...')
  if (await modal({ title: '提示', content: '是否要删除对应数据' })) await toDelete(list, row)
}

/** Resolves true when the row is deleted. */
export async function toDelete(list: List, row: Doc): Promise<boolean> {
  if (!row._id) return false
  if (Number(row.used)) return refused('不能删除已经被使用的记录，')
  const place = list.tbData.indexOf(row)
  const gone = list.fa.detail?.tbname ? await deleteWithLines(list, row) : await deleteAlone(list, row)
  if (!gone) return false
  list.$emit('mainEvent', [place, 'delete', deepCopy(row), ''])
  takeOut(list, row)
  toast(`第${place + 1}项删除成功!`)
  return true
}

const refused = (text: string) => {
  toast(text)
  return false
}

async function deleteAlone({ fa }: List, { _id }: Doc): Promise<boolean> {
  const matchObj = { _id, used: { $ne: 1 }, ...ownerOf(fa) }
  const reply = await zuvData({ datar: { tbname: fa.tbname, M_action: 'ShanChu', matchObj } }).catch(() => null)
  if (reply === null) return false
  return reply ? true : refused('删除失败!')
}

/** The posting of the lines is taken back, and record and lines go, in one step on the server. */
async function deleteWithLines({ fa }: List, row: Doc): Promise<boolean> {
  const matchObj = { sid: row._id, used: 1, ...ownerOf(fa.detail) }
  const used = await rowsOf({ tbname: fa.detail.tbname, matchObj, pageSize: 1 }).catch(() => null)
  if (!used) return false
  if (used.length) return refused('不能删除已经被使用的记录')
  if (!fun.setSave) return refused('带明细的记录还不能删除')
  const reply = await fun.setSave(fa, deepCopy(row), 'delete').catch(() => null)
  if (reply === null) return false
  return reply ? true : refused('删除失败!')
}

/** The rows behind it move up, here and among those still to be loaded. */
function takeOut(list: List, row: Doc) {
  list.tbData = list.tbData.filter((one) => one._id !== row._id)
  list.end--
  list.total = Math.max(list.total - 1, 0)
}
