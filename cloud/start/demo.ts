/** Each start makes the trial company if it is missing. Users without a company look around in it. */
import { ownerOfLines, places } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { isInMatrix, LOOK_ONLY, type RightsEntry } from '#model/rights.ts'
import type { Rights } from '#model/table.ts'
import { FIRST_ADMINISTRATOR, type Settings } from '#cloud/settings.ts'
import { findOne, insert, update, type Database } from '#cloud/store/index.ts'
import { addDefaultRows } from './company.ts'

export async function ensureDemoCompany(tx: Database, { administrator, demo, demoGroupId }: Settings) {
  const [gid, uid] = [demoGroupId, administrator.id]
  const company = await findOne(tx, 'T_group', { _id: gid })
  // The standard administrator owns the company until ADMIN_ID names another user: then that user gets the company.
  if (company?.uid === FIRST_ADMINISTRATOR.id && uid !== company.uid) await update(tx, 'T_group', { _id: gid }, { uid })
  if (company) return
  const times = { register_date: now(), up_time: now() }
  await insert(tx, 'T_group', [
    {
      _id: gid,
      uid,
      gid,
      sid: '',
      groupname: '体验集团',
      fullname: '体验有限公司',
      nickname: '管理员',
      industry: '默认',
      idea: '明天会更好',
      status: '1',
      main_bit: '',
      images: '',
      files: '',
      ...times,
    },
  ])
  await addDefaultRows(tx, gid, uid)
  // the administrator may have deleted this position before he deleted the company
  const job = (await findOne(tx, 'T_position', { gid, jobName: '员工' })) ?? (await findOne(tx, 'T_position', { gid }))!
  await update(tx, 'T_position', { _id: job._id }, { permission: demoRights(), ...(await wageAndShifts(tx, gid)) })
  const person = { name: '体验用户', name_fid: demo.id, nickname: '体验用户', telphone: demo.username, sex: '0' }
  const work = { jobNum: '1001', position: job.jobName, position_fid: job._id, state: '1', residence: '外住' }
  await insert(tx, 'T_staff', [{ ...person, ...work, images: '', uid, gid, ...times }])
}

async function wageAndShifts(tx: Database, gid: string): Promise<Doc> {
  const [wage, shift] = [await findOne(tx, 'T_wage', { gid }), await findOne(tx, 'T_attClass', { gid })]
  return {
    ...(wage && { wage: wage.name, wage_fid: wage._id }),
    ...(shift && { attendance: shift.name, attendance_fids: [shift._id] }),
  }
}

const MAY_TRY: Rights = { look: true, add: true, edit: true, del: false }

/** A trial user may not change staff and positions: he could let people into the company, or lock them out. */
const demoRights = (): RightsEntry[] =>
  places
    .filter((place) => isInMatrix(place.data) && !ownerOfLines(place))
    .map(({ data: { tbname, tb_options } }) => ({
      cnName: tb_options!.tbname,
      tbname,
      permission: ['T_staff', 'T_position'].includes(tbname) ? LOOK_ONLY : MAY_TRY,
    }))
