/** Opens the next page from a list, and hands picked records back to the page that waits for them. */
import { isNumeric } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { RightsEntry } from '#model/rights.ts'
import { opensTiles } from '#app/common/route/rights-matrix.ts'
import type { MatrixRow } from '#app/common/route/rights-matrix.ts'
import { da } from '#app/common/data/da.ts'
import { stillLacks } from '#app/common/record/stock.ts'
import { mostOf } from '#app/components/cards/choosing.ts'
import { reloadCompanies } from '#app/common/session/company.ts'
import { isCreator } from '#app/common/page/rights.ts'
import { emit } from '#app/kit/bus.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { cancelOpening, navigateBack } from '#app/kit/pages.ts'
import { ownerOfLines, placeOf } from '#app/tables.ts'
import { directoryOf } from '#app/kit/address.ts'
import { canAdd, rowsWithQuantity, strangersToFollow, showTools, tickedRows } from './list.ts'
import type { List } from './list.ts'

export const openSiblingPage = (list: List, page: string) => void list.$href(directoryOf(list.$page.route) + page)

const openForm = (list: List, options: string) => openSiblingPage(list, `${list.fa.formPage ?? 'Edit'}?${options}`)

export function openRecord(list: List, row: Doc) {
  if (list.fa.permission.look === false && row.uid !== da.uid) toast('没有访问权限')
  else openForm(list, `_id=${row._id}&back=1`)
}

export function openRecordOfLine({ fa, $href }: List, { sid }: Doc) {
  const lines = placeOf(fa.tbname)
  const owner = lines && ownerOfLines(lines)
  if (owner && sid) void $href(`/${owner.route}/Edit?_id=${sid}&back=1`)
}

export const openOpenItems = (list: List, row: Doc) => openSiblingPage(list, `noEndDetail?supplierId=${row._id}&back=1`)

export function addUrl(list: List, option = 'id') {
  const { maxCount, optionid: id, sign } = list.fa
  // records that the list hides, since the form has them already, count towards the limit
  const leftOutCount = sign ? da.ninIdArr.length : 0
  // the rows may be there before they are counted
  const count = Math.max(list.total, list.tbData.length)
  if (maxCount && count + leftOutCount >= maxCount) return toast('记录量超限，不能再添加！')
  if (!canAdd(list)) return
  // the form for the new record goes back by two pages, past this list, to the form that waits for the record
  openForm(list, sign ? `addId=${id}&back=2&sign=1` : `${option}=${id}&back=1`)
}

/** Opens a module from its tile. If a company has just taken the user on, the tap only shows the company's tiles. */
export async function toUrl({ fa, $href }: List, url: string) {
  if (!da.groups.length) {
    await reloadCompanies(true).catch(() => {})
    if (da.groups.length) return
  }
  if (fa.permission.edit === false && !isCreator())
    toast(da.groups.length ? '没有访问权限' : '这里是示例，创建组织后即可使用')
  else if (da.gid) void $href(url + da.gid)
  else toast('没有公司主体')
}

/** Hands records to the page that waits for them. If an earlier tap is still loading a page, that page doesn't open. */
export function pick(list: List, picked: Doc | Doc[], event = 'selectData') {
  cancelOpening()
  handBack(list, picked, event)
}

/** Does nothing while the list is closing or covered: going back would close another page. */
const handBack = (list: List, picked: Doc | Doc[], event = 'selectData') =>
  void list.$page.leave(() => {
    emit(event, picked)
    return navigateBack(1)
  })

/** Hands one record to the page that waits for it. An article for sale is refused if it is out of stock. */
export async function pickOne(list: List, row: Doc) {
  cancelOpening()
  if (da.mainDetail?.symbols === '-' && (await stillLacks(list.fa, row, () => mostOf(row) <= 0)))
    return toast(`存量不足：${row.existCount}`)
  if (!row._id) return toast('参数错误')
  handBack(list, row)
}

const withoutCheck = ({ check: _, ...row }: Doc): Doc => row

/** The button 确定 hands on the goods for which the user has entered quantities, or the ticked records. */
export function addDetail(list: List) {
  const picked = list.fa.cardNumBoxshow ? rowsWithQuantity(list) : tickedRows(list).map(withoutCheck)
  const rowWithoutNumber = picked.find(({ selectQuantity = 0 }) => !isNumeric(selectQuantity))
  if (rowWithoutNumber) return toast(`${rowWithoutNumber.name}：请只填数字`)
  if (picked.length) pick(list, picked)
  else toast('请选择数量')
}

export const visibleTables = ({ tbData }: List) => tbData.filter((row) => row.permission.look)

const entryOf = ({ cnName, tbname, permission }: Doc): RightsEntry => ({ cnName, tbname, permission })

/** Hands the rights that the user has ticked back to the form of the position. */
export async function setListArr(list: List) {
  const rows = list.tbData as MatrixRow[]
  if (!rows.length) toast('列表为空')
  else {
    if (!(await confirmModuleAccess(rows))) return
    pick(list, visibleTables(list).map(entryOf))
  }
  da.tempData = ''
}

/** If a position can't open modules from the workbench, offers that right. Returns false if the user goes back. */
async function confirmModuleAccess(rows: MatrixRow[]): Promise<boolean> {
  const tables = rows.filter((row) => !opensTiles(row))
  const addableTable = tables.find(({ permission }) => permission.add)
  const usableTable = addableTable ?? tables.find(({ permission }) => permission.look)
  const menus = rows.filter(opensTiles)
  if (!usableTable || !menus.length || menus[0]!.permission.edit) return true
  const names = menus.map(({ cnName }) => `“${cnName}”`).join('')
  const content =
    `该职位可以${addableTable ? '添加' : '查看'}“${usableTable.cnName}”，但打不开工作台的模块。` +
    `是否同时勾选${names}的编辑？它们是同一项，只用来打开模块，不会多给其它权限。`
  const addsRight = await modal({ title: '提示', content, confirmText: '勾选', cancelText: '不勾选' })
  if (addsRight) Object.assign(menus[0]!.permission, { look: true, edit: true })
  return addsRight !== undefined
}

export function toggleFollow(list: List, row: Doc) {
  const follows = !Number(row.state)
  Object.assign(row, { state: follows ? 1 : 0, check: follows })
  if (follows) Object.assign(row, { uid: da.uid, up_time: now(), register_date: now() })
  toast(follows ? '关注' : '取消关注')
  showTools(list, { save: strangersToFollow(list).length > 0 })
}
