/** Adds a friend to the company's contacts or staff, for `msg-master.vue`, which no page shows yet. */
import { now } from '#model/clock.ts'
import { isMaskedNumber } from '#model/phone.ts'
import { emptyRecord } from '#app/words/heads.ts'
import type { Datar, Doc, ZsgcData } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { setOldData1 } from '#app/common/request/request.ts'
import { placeOf } from '#app/tables.ts'

const SEX_OF_ORGANISATIONS = 3
const ALREADY_ADDED = '已经存在'
const FAILED = '添加失败'

const ask = async (datar: Datar): Promise<ZsgcData> => (await setOldData1({ datar })) || {}

export function addToCompany(friend: Doc): Promise<string> | string {
  if (!da.gid) return '没有公司id'
  return Number(friend.sex) === SEX_OF_ORGANISATIONS ? addContact(friend) : addColleague(friend)
}

const add = (tbname: string, record: Doc) => {
  const empty = emptyRecord(placeOf(tbname)!.data.tb_options!.columns)
  const { uid, gid } = da
  const contentObj = { ...empty, ...record, uid, gid, register_date: now(), up_time: now() }
  return ask({ tbname, M_action: 'TianJia', contentObj })
}

/** Copies these fields, except a phone number that the user sees only in part. */
const fieldsOf = (friend: Doc, ...fields: string[]) =>
  Object.fromEntries(fields.map((field) => [field, isMaskedNumber(friend[field]) ? '' : (friend[field] ?? '')]))

/** The friend's record without the messages, since colleagues can read it. */
function sourceOf(friend: Doc): Doc[] {
  const { log: _private, ...source } = friend
  return [source]
}

/** Does not add an organisation that is already a contact in any of the user's companies. */
async function addContact(friend: Doc): Promise<string> {
  const matchObj = { sourceId: { $elemMatch: { _id: friend._id } } }
  const found = await ask({ tbname: 'T_groupBook', M_action: 'ChaXun', matchObj, projectObj: { sourceId: 1 } })
  if (found.affectedDocs) return ALREADY_ADDED
  const card = fieldsOf(friend, 'nickname', 'username', 'sex', 'birthday', 'telphone', 'city')
  const added = await add('T_groupBook', { ...card, sourceId: sourceOf(friend) })
  return added.id ? '添加成功' : FAILED
}

/** Only the company's founder can add staff: `matchObj` finds the company by his `uid`. */
async function addColleague(friend: Doc): Promise<string> {
  const { nickname_fid: id, nickname: name } = friend
  const matchObj = { _id: da.gid, uid: da.uid }
  const { data } = await ask({ tbname: 'T_group', M_action: 'ChaXun', matchObj, projectObj: { p_ids: 1 } })
  if (!data?.length) return '只有公司的创建者可以添加员工'
  const invitedPeople: Doc[] = [data[0]!.p_ids || []].flat()
  if (invitedPeople.some((one) => one.id === id)) return ALREADY_ADDED
  const person = { name, ...fieldsOf(friend, 'sex', 'birthday', 'telphone', 'city') }
  const work = { state: '1', structure: '生产部', position: '员工' }
  const added = await add('T_staff', { ...person, ...work, sourceId: sourceOf(friend) })
  // the invitation comes last: if it came first and the rest failed, the user could not try again
  if (!added.id) return FAILED
  const contentObj = { p_ids: [...invitedPeople, { id, name }] }
  const { updated } = await ask({ tbname: 'T_group', M_action: 'XiuGai', matchObj, contentObj })
  return updated ? '添加成功，等待对方接受' : FAILED
}
