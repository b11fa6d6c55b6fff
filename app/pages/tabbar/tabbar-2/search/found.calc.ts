/**
 * The tables in which `search.vue` looks for a phone number. In the answers, the fields of accounts and companies have
 * the same names as those of friends, so that the page can show all results in the same way.
 */
import type { Doc, Filter, ZuvEvt } from '#model/request.ts'
import { textOf } from '#app/fields/readings.ts'
import { accountColumns } from '#app/words/account.ts'
import { nameUnlessSample } from '#app/words/firm-names.ts'

export interface Section extends ZuvEvt {
  title: string
  list: Doc[]
}

const FIRST_ROWS = 6
const ORGANISATION = 3
const isOrganisation = ({ sex }: Doc) => Number(sex) === ORGANISATION

const card = { telphone: 1, city: 1, images: 1, files: 1, remark: 1, register_date: 1, up_time: 1 }
const person = { nickname_fid: 1, username: 1, nickname: 1, sex: 1, birthday: 1, clan: 1, signature: 1 }
const newFriend = { _id: 0, nickname_fid: '$_id', log: [], state: '0', infoCount: '' }

const section = (title: string, tbname: string, projectObj: Doc): Section => ({
  title,
  datar: { tbname, M_action: 'ChaXun', matchObj: {}, projectObj, page: 1, pageSize: FIRST_ROWS },
  isLoad: 'loading',
  list: [],
})

export const sections = () => ({
  friends: section('我的好友', 'T_friend', { ...card, ...person, order: 1, state: 1, infoCount: 1, uid: 1 }),
  friendM: section('未添加的陌生人', 'uni-id-users', { ...card, ...person, ...newFriend, order: '' }),
  groupM: section('未添加的组织', 'T_group', {
    ...card,
    ...newFriend,
    order: 1,
    username: '$fullname',
    nickname: '$groupname',
    sex: '3',
    birthday: '$register_date',
    clan: '$industry',
    signature: '$idea',
  }),
})

export type SectionName = keyof ReturnType<typeof sections>

export function scopes(uid: string, friends: Doc[]): Record<SectionName, Filter> {
  const contacts = (isWanted: (friend: Doc) => boolean) =>
    friends.filter((friend) => friend.nickname_fid && isWanted(friend)).map((friend) => friend.nickname_fid)
  return {
    friends: { uid },
    friendM: { _id: { $nin: [...contacts((friend) => !isOrganisation(friend)), uid] } },
    groupM: { _id: { $nin: contacts(isOrganisation) } },
  }
}

export const isSame = (one: Doc, other: Doc) => one.nickname_fid === other.nickname_fid

/** All whom the user has chosen to follow, in this search and in earlier ones. People stand before organisations. */
export function chosenWith(chosen: Doc[], row: Doc): Doc[] {
  const others = chosen.filter((one) => !isSame(one, row))
  const all = Number(row.state) === 1 ? [...others, row] : others
  return all.sort((one, other) => Number(isOrganisation(one)) - Number(isOrganisation(other)))
}

const columns = accountColumns()
const shownFields = ['username', 'clan', 'city', 'telphone', 'signature'].map((id) =>
  columns.find((column) => column.id === id)!,
)

/** The lines below a name, each text only once: an account's `username` is the same as its `telphone`. */
export const foundLines = (row: Doc): string[] => [
  ...new Set(
    shownFields
      .map((column) => textOf(row[column.id], column))
      .filter((text) => nameUnlessSample(text) && text !== row.nickname),
  ),
]
