/** The option in the address, for example `List?id=…`, decides what a list loads, and what a tap on a card does. */
import { ownerOf } from '#app/common/data/owner.ts'
import { formatDate } from '#model/dates.ts'
import { leftIn, leftOf, OPEN, WAITING, type Due } from '#model/open-records.ts'
import { everyField } from '#app/words/heads.ts'
import { ANY_OWNER, type Datar, type Doc, type Filter } from '#model/request.ts'
import type { CardSlot, Rights } from '#model/table.ts'
import { SOLD_KEY } from '#model/voucher.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'
import { companyFilter, loadShare, ownStaff } from '#app/common/session/company.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { decidingTable, isAdministrator, isNamedToUser } from '#app/common/page/rights.ts'
import { toast } from '#app/kit/dialogs.ts'
import { isTicking } from '#app/components/cards/choosing.ts'
import { directoryOf } from '#app/kit/address.ts'
import { openFriend, loadFriends, pressFriend } from './friends.ts'
import type { List } from './list.ts'
import { menuOf } from './menu.ts'
import { toggleFollow, openOpenItems, openRecordOfLine, openRecord, pick, setListArr } from './navigation.ts'
import { pressRights, tickToBook, tickPartnerTotal } from './selection.ts'
import { showTiles } from './tiles.ts'

type Query = Partial<Datar> & { tbname: string }

interface Mode {
  /** Returns the request for the rows. Returns nothing if no rows need to be requested, for example in a menu. */
  load?: (list: List, optionid: string) => Query | void | Promise<Query | void>
  /**
   * The table of the record that the address names. If the list is empty, the record may belong to another of the
   * user's companies: the app looks it up in this table, and changes to its company.
   */
  tableOfRecord?: (list: List) => string | undefined
  insteadOfAddButton?: string
  /** By default a tap on a card opens the record, and a long press ticks the row. */
  tap?: (list: List, row: Doc) => void
  longPress?: (list: List, row: Doc) => void
  forbidsDeleting?: boolean
  keepsTicksInSearch?: boolean
  /** The picture of the bar's third button; an empty text removes the button. */
  img3?: string
  /** The add button opens the form with this option in the address, usually `id`. */
  addOption?: string
  /** For lists of open debts or jobs: the field with the amount or quantity. Sums count only what is still open. */
  due?: Due
  /** Runs on a tap on 确定. By default the ticked rows go to the page that waits for them. */
  confirm?: (list: List) => void
}

/** While the user picks records for a form: leaves out the ones that the form has already. */
const notPickedYet = (): Filter => ({ _id: { $nin: [...da.ninIdArr] } })
/** A visitor with a link has no company: the server knows what his link may show. */
const ofActiveCompany = (): Filter => (da.share ? {} : { gid: da.gid })
const noIds = { f_ids: 0 }

const query = (tbname: string, matchObj: Filter, projectObj: Filter = noIds): Query => ({
  tbname,
  matchObj,
  projectObj,
})

/** The rows of lists whose table has the key `rowsOf`. Most other lists show the records of the company or the user. */
const sources: Record<string, (picking: boolean) => Query | Promise<Query>> = {
  companies: async (picking) => ({
    ...query('T_group', { ...(await companyFilter()), ...(picking ? notPickedYet() : {}) }, { vis_d: 0 }),
    pageSize: 500,
  }),
  accounts: (picking) =>
    query('uni-id-users', picking ? { ...notPickedYet(), uid: ANY_OWNER } : { uid: '' }, {
      ...noIds,
      password: 0,
      token: 0,
    }),
}

const ownRows = ({ fa }: List) =>
  sources[fa.rowsOf ?? '']?.(Boolean(fa.sign)) ?? {
    ...query(fa.tbname, { ...(fa.sign && notPickedYet()), ...ownerOf(fa) }),
    ...(fa.sign && { sortText: fa.pickersSortBy }),
  }

const linesWithGoods = ({ tbname, tb_options, quote }: PageData, matchObj: Filter): Query => ({
  ...query(tbname, matchObj, {
    ...everyField(tb_options!.columns),
    rest: 1,
    [SOLD_KEY]: 1,
    productId: { $arrayElemAt: ['$quote', 0] },
  }),
  lookupObj: { from: quote.tbname, localField: 'productId', foreignField: '_id', as: 'quote' },
})

const openLines = ({ fa }: List) => linesWithGoods(fa, { ...WAITING, ...ofActiveCompany() })

const summedFields = ['amount', 'discount', 'quantity', 'conQuantity']

/**
 * How the server sums each partner's open deliveries for his card. Each card also shows `type`: the type that a new
 * receipt or payment has by default, such as 加工款.
 */
export function totalsOf(slots: CardSlot[], type: unknown) {
  const parts = slots.map(({ colname }): Record<string, unknown> => {
    if (!colname || colname === 'images') return {}
    if (colname === 'supplier') return { _id: '$supplier_fid', supplier: { $first: '$supplier' }, p_ids: { $sum: 1 } }
    if (colname === 'register_date') {
      return { startDate: { $min: '$register_date' }, endDate: { $max: '$register_date' } }
    }
    if (colname === 'type') return { type: { $first: type } }
    if (colname === 'dueAmount') return { dueAmount: { $sum: leftIn(colname) } }
    return { [colname]: { [summedFields.includes(colname) ? '$sum' : '$first']: `$${colname}` } }
  })
  return Object.assign({}, ...parts) as Record<string, unknown>
}

function openTotals({ fa }: List): Query {
  const { tbname, tb_options } = fa.quote
  const type = fa.tb_options!.columns.find((column) => column.id === 'type')?.defaultVal
  return {
    tbname,
    M_action: 'ChaXunFLSUM',
    matchObj: { ...OPEN, ...ofActiveCompany() },
    pushObj: totalsOf(tb_options!.listMode, type),
    sortText: 'dueAmount',
  }
}

/** For a visitor with a link, until it expires: the shared records, or the shared sums. */
async function sharedRows(list: List, _id: string): Promise<Query | void> {
  const share = await loadShare(_id, list.$life)
  if (!share?.dataIds) {
    list.noData = '分享已过期！'
    return
  }
  list.insteadOfAddButton = `${formatDate(share.endDate, 'MM-DD').data}日失效！`
  if (!share.rows) return query(share.tbname, { _id: { $in: share.dataIds } })
  list.tbData = share.rows
  list.fa.showsSums = true
}

/** For a user who looks for new friends: people who are not his friends yet, or companies if he has chosen these. */
async function strangers({ fa }: List): Promise<Query> {
  const friends = await rowsOf({ tbname: 'T_friend', matchObj: { uid: da.uid }, projectObj: { nickname_fid: 1 } })
  da.ninIdArr = [...friends.map((friend) => friend.nickname_fid).filter(Boolean), da.uid]
  const source = fa.searchTbnames?.find((one: any) => one.check)?.zuvEvt.datar
  if (!source) return sources.accounts!(true)
  return { ...source, matchObj: { ...source.matchObj, ...notPickedYet() }, pageSize: fa.pageSize }
}

/** Delivered goods whose workers are not fully paid yet. */
const unpaidWork: Mode = {
  load: openLines,
  due: 'quantity',
  insteadOfAddButton: '请选择',
  longPress: tickToBook,
  forbidsDeleting: true,
  keepsTicksInSearch: true,
}

const modes: Record<string, Mode> = {
  id: { load: ownRows }, // from a menu or a tile
  editId: { load: ownRows }, // goods for the lines of a form, with quantities
  SelId: { load: ownRows, tap: pick }, // a record for a field of a form
  // only what the user has entered himself, such as his applications for leave
  guId: { load: ({ fa }) => query(fa.tbname, { uid: da.uid, ...ofActiveCompany() }), addOption: 'guId' },
  // the letters and applications of all users, which only the administrator reads
  fkId: { load: ({ fa }) => (isAdministrator() ? query(fa.tbname, { uid: ANY_OWNER }) : undefined) },
  // what is open with each partner, as a total
  NoEndId: {
    load: openTotals,
    insteadOfAddButton: '请选择',
    tap: openOpenItems,
    longPress: tickPartnerTotal,
    forbidsDeleting: true,
  },
  // the open records of one partner
  supplierId: {
    load: ({ fa }, supplier_fid) => query(fa.quote.tbname, { ...OPEN, supplier_fid, ...ofActiveCompany() }),
    due: 'dueAmount',
    tableOfRecord: ({ fa }) => fa.tb_options!.columns.find(({ id }) => id === 'supplier')?.selTbname,
    insteadOfAddButton: '请选择',
    tap: tickToBook,
    longPress: tickToBook,
    forbidsDeleting: true,
    keepsTicksInSearch: true,
  },
  waitId: { ...unpaidWork, tap: tickToBook },
  WaitNoId: { ...unpaidWork, tap: openRecordOfLine }, // from the tile 待审核
  // for the lines of a receipt or payment, the user picks unpaid records of its partner
  SeMainId: {
    load: (_, supplier_fid) =>
      query(da.mainTable.tbname, { ...OPEN, ...notPickedYet(), supplier_fid, ...ofActiveCompany() }),
    due: 'dueAmount',
    insteadOfAddButton: '请选择',
    forbidsDeleting: true,
  },
  // records for the lines of a form, such as delivered goods for piece work, or staff for a pay run
  SeDetailId: {
    load: ({ fa }) => linesWithGoods(fa, { ...OPEN, ...notPickedYet(), ...ofActiveCompany() }),
    due: 'quantity',
    insteadOfAddButton: '请选择',
    forbidsDeleting: true,
  },
  // the stored lines of one record
  ListSid: {
    load: ({ fa }, sid) => linesWithGoods(fa, { sid, ...ofActiveCompany() }),
    tableOfRecord: ({ fa, $page }) => decidingTable(fa, $page.route),
    insteadOfAddButton: '请选择',
    tap: () => toast('没有更多明细了'),
    longPress: () => {},
    forbidsDeleting: true,
    img3: '',
  },
  shareId: {
    load: sharedRows,
    insteadOfAddButton: '',
    tap: (list, row) => list.fa.showsSums || openRecord(list, row),
    forbidsDeleting: true,
  },
  ListAddId: {
    load: strangers,
    insteadOfAddButton: '轻触关注',
    tap: toggleFollow,
    longPress: toggleFollow,
    forbidsDeleting: true,
  },
  friendId: { load: loadFriends, tap: openFriend, longPress: pressFriend },
  menuId: {
    async load(list) {
      await ownStaff().catch(() => {})
      const routes = (da.pageRout || []).filter(({ tbname }) => isNamedToUser(tbname))
      list.tbData = menuOf(directoryOf(list.$page.route), routes)
    },
  },
  group: { load: showTiles }, // the workbench
  ListArrId: { img3: 'affirm.png', longPress: pressRights, confirm: setListArr }, // the rights of a position
}

export const modeOf = (opid: string): Mode => modes[opid] ?? {}

/** For the sums above the list: only what is left of an open debt or job counts. */
export function withWhatIsLeft({ fa }: List, rows: Doc[]): Doc[] {
  const { due } = modeOf(fa.opid)
  return due ? rows.map((row) => ({ ...row, [due]: leftOf(row, due) })) : rows
}

export function sumsOfWhatIsLeft({ fa }: List): Partial<Datar> {
  const { due } = modeOf(fa.opid)
  return due ? { pushObj: { _id: '$_id', amount: { $first: '$amount' }, [due]: { $first: leftIn(due) } } } : {}
}

/** Adapts the bar to a list that only shows records, or in which the user picks some for a form. */
export function adaptBar({ fa }: List) {
  const { forbidsDeleting, img3 } = modeOf(fa.opid)
  if (fa.sign) Object.assign(fa.config, { title: '请选择...', img3: 'affirm.png' })
  // the icon stays if the user has begun to tick rows
  if (fa.sign && !isTicking(fa)) fa.config.rightIcon = 'search'
  if (img3 !== undefined) fa.config.img3 = img3
  if (fa.sign || forbidsDeleting) (fa.permission as Rights).del = false
}
