/** Delivered goods whose workers are not fully paid yet: the user records them as piece work. */
import { da } from '#app/common/data/da.ts'
import type { PageData, Tool } from '#app/common/data/com.ts'
import { pageData, startLoading } from '#app/common/page/page.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { confirmTool, ownRights } from '#app/common/page/rights.ts'
import { endTicking } from '#app/components/cards/choosing.ts'
import { repeatUntilAnswered } from '#app/kit/cloud.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import { choicePage } from '#app/templates/choicePage.ts'
import type { Choosing } from '#app/templates/choicePage.ts'
import lines from '../outProduct/detail/data.ts'
import work from './data.ts'

const HERE = '/pages/tabbar/tabbar-5/group/production/work/'
const title = '未结计件列表'

/** The ticked lines go onto the form for piece work, where the user chooses the worker. */
export const unpaidLines = () =>
  choicePage(lines, {
    title,
    tools: (fa) => ({ ...confirmTool(), ...needsNoPayTool(fa) }),
    choose(command, fa) {
      if (command === NEEDS_NO_PAY) return takeOffList.call(this, fa)
      const rows = this.chosenRows()
      if (!rows || !checkRightToAdd()) return
      endTicking(fa)
      da.tempData = rows
      this.$href(`${HERE}Edit?selDetailId=${da.gid}&back=1`)
    },
  })

/** The menu names the ten newest workers: a tap on one records the ticked lines as his piece work. */
export const unpaidLinesByStaff = () => choicePage(lines, { title, tools: staffTools, choose: giveToWorker })

const NEEDS_NO_PAY = 'save_unpaid'

/**
 * No worker is paid for goods that were resold, or made again for free. A user with the right to change deliveries can
 * take them off the list.
 */
const needsNoPayTool = ({ permission }: PageData): Record<string, Tool> =>
  permission.edit ? { [NEEDS_NO_PAY]: { comm: NEEDS_NO_PAY, img: 'clearInfo.png', cnName: '不计件', check: true } } : {}

async function takeOffList(this: Choosing, fa: PageData) {
  const rows = this.chosenRows()
  if (!rows) return
  const content = `确定这${rows.length}项不计件吗？以后不再列为未结计件，需要时仍可在工单里添加。`
  if (!(await modal({ title: '提示', content, confirmText: '不计件' }))) return
  endTicking(fa)
  const matchObj = { _id: { $in: rows.map(({ _id }) => _id) }, gid: da.gid }
  const datar = { tbname: lines.tbname, M_action: 'XiuGai' as const, matchObj, contentObj: { noCalculate: 1 } }
  const reply = await waitFor(zuvData({ datar, typed: true }), '正在更新...').catch(() => undefined)
  if (reply) toast(`${reply.updated}项不计件`)
  await this.master().pullDownRefresh()
}

/** The page shows lines of deliveries, but the user adds piece work, which needs other rights. */
function checkRightToAdd() {
  const { add } = ownRights(work.tbname)
  if (!add) toast('权限不足')
  return add
}

async function staffTools(fa: PageData) {
  const { pageSize } = fa
  const newest = { tbname: 'T_staff', matchObj: { gid: da.gid }, projectObj: { f_ids: 0 }, pageSize }
  const staff = await repeatUntilAnswered(() => rowsOf(newest))
  const tools = staff.map(({ _id, name }, place) => {
    const comm = `save_${place}`
    return [comm, { comm, img: 'save.png', cnName: `记:${name}`, check: true, _id, name }]
  })
  return { ...(Object.fromEntries(tools) as Record<string, Tool>), ...needsNoPayTool(fa) }
}

async function giveToWorker(this: Choosing, command: string, fa: PageData) {
  if (command === NEEDS_NO_PAY) return takeOffList.call(this, fa)
  const { _id, name } = fa.tool[command] as Tool & { _id: string; name: string }
  if (!checkRightToAdd()) return
  if (!(await modal({ title: '提示', content: `确定要将这些订单记给 ${name} 吗？` }))) return
  const rows = this.chosenRows()
  if (!rows) return
  endTicking(fa)
  const record = pageData(work)
  await startLoading({}, record, HERE)
  // the new record gets the worker of its first line
  const [first, ...others] = rows
  const items = [{ ...first, supplier: name, supplier_fid: _id }, ...others]
  await this.master().batchListYes(-1, command, '', record, {}, items)
}
