/** Column settings that a company or a user has changed and kept, and the one default among an owner's records. */
import { ownerOf } from '../data/owner.ts'
import { now } from '#model/clock.ts'
import type { Datar, Doc, ZsgcData, ZsgcResult } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { removeStorage } from '#app/kit/storage.ts'
import { check } from '#app/common/check/index.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownStaff } from '#app/common/session/company.ts'
import { isUntold } from './rights.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { request } from '#app/common/request/request.ts'

const TABLE = 'Table'

/** Whoever shows a page's columns hands itself in. */
export interface ColumnHost {
  fa: PageData
}

const settingsOf = (fa: PageData) => ({ tbname: fa.tbname, ...ownerOf(fa) })

/** Resolves whether there were settings; the table's own description stays when there are none. */
export async function getTable({ fa }: ColumnHost): Promise<boolean> {
  if (!(await request())) throw false
  fa.dropId = { ...fa.dropId, ...ownerOf(fa) }
  const reply = await ask({ M_action: 'ChaXun', matchObj: settingsOf(fa), projectObj: { tb_options: 1 } }).catch(() => {
    toast('列配置加载失败！')
    throw false
  })
  const saved = reply.data?.data?.[0]?.tb_options
  if (saved?.columns) fa.tb_options = saved
  await hideUntold(fa)
  return Boolean(saved?.columns)
}

/** What the back end keeps to itself would be a column of empty cells. */
async function hideUntold(fa: PageData) {
  const untold = () => fa.tb_options!.columns.filter((column) => isUntold(fa, column))
  // whoever has a position may see more, once it is known
  if (untold().length && !da.staffData) await ownStaff()
  for (const column of untold()) column.hidden = true
}

/** Keeps the columns as they are now, or with "ShanChu" forgets what was kept. Resolves whether that has happened. */
export async function setTable(
  action: 'XiuGai' | 'TianJia' | 'ShanChu',
  host: ColumnHost,
): Promise<boolean | undefined> {
  if (!action || !host) return void console.error('setTable', action, host)
  const { fa } = host
  const found = await check.callFun({
    tbname: TABLE,
    M_action: 'ChaXun',
    matchObj: settingsOf(fa),
    projectObj: { _id: 1 },
  })
  const known = found.result ? (found.data as ZsgcData).data![0]!._id : ''
  if (action === 'ShanChu' && !known) return void toast('没有列配置记录!')
  if (!(await request())) return false
  const saved = await ask(action === 'ShanChu' ? forget(fa, known) : keep(fa, known)).catch(() => undefined)
  const { updated, affectedDocs, id } = saved?.data ?? {}
  if (!updated && !affectedDocs && !id) return false
  toast('操作成功!')
  return true
}

const ask = (datar: Omit<Datar, 'tbname'>) => call<ZsgcResult>('ZSGC', { tbname: TABLE, ...datar })

function forget(fa: PageData, _id: string): Omit<Datar, 'tbname'> {
  removeStorage(da.routes.at(-1) ?? '')
  return { M_action: 'ShanChu', matchObj: { _id, ...ownerOf(fa) } }
}

function keep(fa: PageData, _id: string): Omit<Datar, 'tbname'> {
  const { data: _rows, ...options } = fa.tb_options!
  const contentObj = {
    tb_options: { ...deepCopy(options), columns: options.columns.map((column) => forAll(fa, column)), data: [] },
    ...settingsOf(fa),
    register_date: now(),
    up_time: _id ? now() : '',
  }
  return _id
    ? { M_action: 'XiuGai', matchObj: { _id, ...ownerOf(fa) }, contentObj }
    : { M_action: 'TianJia', contentObj }
}

/** The settings are the whole company's: what is hidden from him alone is not hidden from all. */
const forAll = (fa: PageData, column: Column) => ({
  ...deepCopy(column),
  ...(isUntold(fa, column) && { hidden: false }),
})

/** A record that is marked as default leaves its owner's other records without the mark. */
export async function radioDefault(fa: PageData, record: Doc): Promise<unknown> {
  const marks = fa.tb_options!.columns.filter(({ id, type }) => type === 'radio' && String(record[id]) === '1')
  if (!marks.length) return { success: true, result: { code: 0, data: '', msg: '非 radio  无需设置默认' } }
  return call('ZSGC', {
    tbname: fa.tbname,
    M_action: 'MoRen',
    matchObj: { _id: record._id, ...ownerOf(fa) },
    contentObj: Object.fromEntries(marks.map(({ id }) => [id, 0])),
  })
}
