/** Stores the punches from the spreadsheet of an attendance machine. */
import { listed } from '#model/listed.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { ownRights } from '#app/common/page/rights.ts'
import { allRows } from '#app/common/request/all.ts'
import { zuvData } from '#app/common/request/request.ts'
import { modal, toast, waitFor, type Say } from '#app/kit/dialogs.ts'
import { punchesIn } from './punches.calc.ts'

/** A large file takes several requests. If one fails, the user imports the file again. */
const PUNCHES_PER_REQUEST = 5000

/** The server stores no punch twice. */
export async function importPunches(tbname: string, rows: Doc[]): Promise<void> {
  // a punch has the job number of a worker, and only the staff records tell who that is
  if (!ownRights('T_staff').look) return toast('没有权限查看员工信息，不能导入')
  await waitFor((say) => addNew(tbname, rows, say), '正在处理...').catch(() => {})
}

async function addNew(tbname: string, rows: Doc[], say: Say) {
  const { gid } = da
  const staff = await allRows({ tbname: 'T_staff', matchObj: { gid }, projectObj: { name: 1, jobNum: 1 } })
  const { punches, notOnStaff, incompleteRows } = punchesIn(rows, staff)
  if (!punches.length && !notOnStaff.length) return toast('没有读到考勤，表头请写：工号、姓名、日期时间')
  let added = 0
  for (let from = 0; from < punches.length; from += PUNCHES_PER_REQUEST) {
    say(`正在处理 ${punches.length} 条`)
    const contentObj = punches.slice(from, from + PUNCHES_PER_REQUEST).map((punch) => ({ ...punch, gid }))
    added += (await zuvData({ datar: { tbname, contentObj, M_action: 'TianJia' }, typed: true })).ids.length
  }
  if (punches.length) toast(added ? `导入了${added}条考勤` : '没有新的考勤数据', 'success')
  const warning = [warningAbout(notOnStaff), warningAboutRows(incompleteRows)].filter(Boolean).join('\n')
  if (warning) void modal({ title: '请核对', content: warning, showCancel: false })
}

const warningAbout = (notOnStaff: string[]) =>
  notOnStaff.length && `员工资料中没有${listed(notOnStaff, '人')}，其考勤没有导入。请核对工号，再导入一次`

const warningAboutRows = (incomplete: number[]) =>
  incomplete.length && `${incomplete.length}行缺少姓名或日期，或时间无法识别，没有全部导入，最先是第${incomplete[0]}行`
