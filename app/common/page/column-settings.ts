/** A company arranges the columns of its spreadsheet pages for all staff. A user arranges those of his own tables. */
import { ownerOf } from '../data/owner.ts'
import { now } from '#model/clock.ts'
import type { Datar, ZsgcData, ZsgcResult } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { call } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { removeStorage } from '#app/kit/storage.ts'
import { check } from '#app/common/check/index.ts'
import type { PageData } from '#app/common/data/com.ts'
import { ownStaff } from '#app/common/session/company.ts'
import { isWithheld } from './rights.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { NOTHING_TO_TELL } from '#app/common/request/failure.ts'
import { request } from '#app/common/request/request.ts'

const TABLE = 'Table'

export interface ColumnHost {
  fa: PageData
}

const settingsOf = (fa: PageData) => ({ tbname: fa.tbname, ...ownerOf(fa) })

/** Loads the saved column settings. Returns false if there are none: then the table's own description is used. */
export async function getTable({ fa }: ColumnHost): Promise<boolean> {
  if (!(await request())) throw NOTHING_TO_TELL
  fa.dropId = { ...fa.dropId, ...ownerOf(fa) }
  const reply = await askTable({ M_action: 'ChaXun', matchObj: settingsOf(fa), projectObj: { tb_options: 1 } }).catch(
    () => {
      toast('列配置加载失败！')
      throw NOTHING_TO_TELL
    },
  )
  const saved = reply.data?.data?.[0]?.tb_options
  if (saved?.columns) Object.assign(fa, { tb_options: saved, hiddenFromUser: [] })
  await hideWithheld(fa)
  return Boolean(saved?.columns)
}

/** Hides the columns whose values the server does not tell this user: their cells would be empty. */
async function hideWithheld(fa: PageData) {
  const withheld = () => fa.tb_options!.columns.filter((column) => isWithheld(fa, column))
  // the user's position can open some of these columns to him, so it is loaded first
  if (withheld().length && !da.staffData) await ownStaff()
  for (const column of withheld().filter(({ hidden }) => !hidden)) {
    column.hidden = true
    fa.hiddenFromUser = [...(fa.hiddenFromUser ?? []), column.id]
  }
}

/** Saves the column settings of a spreadsheet page, or deletes them ("ShanChu"). */
export async function setTable(
  action: 'XiuGai' | 'TianJia' | 'ShanChu',
  host: ColumnHost,
): Promise<boolean | undefined> {
  if (!action || !host) return void console.error('setTable', action, host)
  const { fa } = host
  const storedSettings = await check.callFun({
    tbname: TABLE,
    M_action: 'ChaXun',
    matchObj: settingsOf(fa),
    projectObj: { _id: 1 },
  })
  const storedId = storedSettings.result ? (storedSettings.data as ZsgcData).data![0]!._id : ''
  if (action === 'ShanChu' && !storedId) return void toast('没有列配置记录!')
  if (!(await request())) return false
  const saved = await askTable(action === 'ShanChu' ? deleteRequest(fa, storedId) : saveRequest(fa, storedId)).catch(
    () => undefined,
  )
  const { updated, affectedDocs, id } = saved?.data ?? {}
  if (!updated && !affectedDocs && !id) return false
  toast('操作成功!')
  return true
}

/** Returns true as soon as the user has agreed. The server deletes the settings after that. */
export async function askToDeleteSettings(host: ColumnHost): Promise<boolean> {
  const content = '删除自定义“列显示”和“列配置”不可恢复，是否继续？'
  if (!(await modal({ content, loses: true }))) return false
  void setTable('ShanChu', host)
    .catch(() => false)
    .then((isDeleted) => isDeleted === false && toast('列配置没有删除，请重试！'))
  return true
}

const askTable = (datar: Omit<Datar, 'tbname'>) => call<ZsgcResult>('ZSGC', { tbname: TABLE, ...datar })

function deleteRequest(fa: PageData, _id: string): Omit<Datar, 'tbname'> {
  // the phone may have stored this page with the old columns
  removeStorage(da.routes.at(-1) ?? '')
  return { M_action: 'ShanChu', matchObj: { _id, ...ownerOf(fa) } }
}

function saveRequest(fa: PageData, _id: string): Omit<Datar, 'tbname'> {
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

/** A company shares its settings: a column that is hidden from this user alone must not be hidden from all. */
const forAll = ({ hiddenFromUser }: PageData, column: Column) => ({
  ...deepCopy(column),
  ...(hiddenFromUser?.includes(column.id) && { hidden: false }),
})
