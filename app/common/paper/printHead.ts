/** The head of a print job: a row of titles, and below it a row of values. */
import { isNumeric, plain } from '#model/amount.ts'
import { formatDate } from '#model/dates.ts'
import { isPartlyPaid } from '#model/open-records.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { placeOf, tableAt } from '#app/tables.ts'
import type { PageData } from '#app/common/data/com.ts'
import { companyOf } from '#app/common/data/owner.ts'
import { routeOf } from '#app/common/page/page.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { cellText } from '#app/common/text/texts.ts'
import { nameUnlessSample } from '#app/words/firm-names.ts'

/**
 * Holds for `recordHead`: the number takes one column, and the sums take theirs before the
 * partner's fields. With three sum cells, 9 - 1 - 3 leaves five for the partner.
 */
const MOST_COLUMNS = 9

/**
 * `headArr[1]` lists field ids, and `serialCodeInd` is the place of the number's field in it. A
 * place without a field gives an empty text.
 */
const numberOf = (record: Doc, { headArr, serialCodeInd }: PageData): string =>
  String((headArr && record[headArr[1][serialCodeInd]!]) || '')

const CONTACTS = 'T_groupBook'

/**
 * Titles and values are both mapped from this list, which keeps them in the same order. A field
 * that is read here must also stand in `fields` of `deliveryNoteHead`, or it is not loaded and
 * prints empty.
 */
const contactFields: [title: string, of: (contact: Doc) => unknown][] = [
  ['公司简称', ({ nickname }) => nickname],
  ['联系电话', ({ telphone }) => telphone],
  ['地址', ({ city, address }) => `${city || ''}${address || ''}`],
  ['联系人', ({ liaisons }) => liaisons?.[0]?.name],
  ['联系手机', ({ liaisons }) => liaisons?.[0]?.telphone],
  ['公司全称', ({ username }) => username],
  ['送货方式', (contact) => choiceOf(contact, 'deliveryMethod')],
  ['结账方式', (contact) => choiceOf(contact, 'moneyMethod')],
]

const columnsOf = (tbname: string): Column[] => placeOf(tbname)?.data.tb_options?.columns ?? []

const choiceOf = (contact: Doc, id: string) =>
  cellText(
    contact[id],
    columnsOf(CONTACTS).find((column) => column.id === id),
  )

function monthSumsAndDate(record: Doc, { tb_options }: PageData): [title: string, text: string][] {
  const columns = (tb_options?.columns ?? []).filter(({ hidden }) => !hidden)
  const months = columns.filter(({ isMonth }) => isMonth)
  return [
    ...months.map((column): [string, string] => [column.title, cellText(record[column.id], column)]),
    ...sumsAndDate(record, columns),
  ]
}

/**
 * Without both columns, or without a numeric due amount, the result is empty and has not even the
 * date. A missing discount counts as 0. If the record is partly paid, the open rest stands between
 * the sums and the date.
 */
function sumsAndDate(record: Doc, columns: Column[]): [title: string, text: string][] {
  const due = ['discount', 'dueAmount'].flatMap((id) => columns.find((column) => column.id === id) ?? [])
  if (due.length < 2 || !isNumeric(record.dueAmount)) return []
  const date = record.register_date ? formatDate(record.register_date, 'YYYY-MM-DD').data : ''
  return [
    ...due.map((column): [string, string] => [column.title, cellText(record[column.id] || 0, column)]),
    ...(isPartlyPaid(record) ? [['未结额', plain(record.rest)] as [string, string]] : []),
    ['日期', date],
  ]
}

/** The partner's name in the record itself, for a user who may not see the partner's card. */
const nameIn = (record: Doc, { headArr }: PageData) => cellText(headArr && record[headArr[1][0]!])

export async function deliveryNoteHead(record: Doc, fa: PageData): Promise<string[][]> {
  const fields = ['nickname', 'username', 'telphone', 'liaisons', 'city', 'address', 'deliveryMethod', 'moneyMethod']
  // If no card is found, the name from the record takes the place of the nickname, and the other
  // contact cells stay empty.
  const contact = (await recordOf(fa, CONTACTS, record.supplier_fid, fields)) ?? { nickname: nameIn(record, fa) }
  const sumCells = monthSumsAndDate(record, fa)
  return [
    ['流水单号', ...contactFields.map(([title]) => title), ...sumCells.map(([title]) => title)],
    [
      numberOf(record, fa),
      ...contactFields.map(([, of]) => String(of(contact) || '')),
      ...sumCells.map(([, text]) => text),
    ],
  ]
}

/** Names the customer, supplier, worker or department that the record is about, with as much of his card as fits. */
export async function recordHead(record: Doc, fa: PageData, tbname?: string): Promise<string[][]> {
  const entry = routeOf(tbname)
  const { columns = [], listMode = [] } = (entry && tableAt(entry.route)?.tb_options) || {}
  const sumCells = monthSumsAndDate(record, fa)
  // without picture, state and category
  const slots = listMode.filter((_, at) => ![0, 2, 3].includes(at)).slice(0, MOST_COLUMNS - 1 - sumCells.length)
  // A slot without a `colname` is left out of the request but keeps its place in this list, so
  // that the values stay under their titles.
  const fields = slots.map(({ colname }) => colname)
  // The partner's id lies beside his name: `supplier` goes with `supplier_fid`, `structure` with
  // `structure_fid`.
  const partnerField = fa.headArr && fa.headArr[1][0]
  const partner = entry && (await recordOf(fa, entry.tbname!, record[`${partnerField}_fid`], fields.filter(Boolean)))
  const shown = (id: string) =>
    partnerText(
      partner![id],
      columns.find((column) => column.id === id),
    )
  const name = record[`${partnerField}_fid`] ? nameIn(record, fa) : ''
  // With an id but no card, the first slot's title stands over the name from the record. Without
  // an id the partner gets no column.
  const partnerSlots = partner ? slots : slots.slice(0, name ? 1 : 0)
  const ofPartner = partner ? fields.map((id) => id && shown(id)) : partnerSlots.map(() => name)
  return [
    ['流水号', ...partnerSlots.map(({ cnColName }) => cnColName), ...sumCells.map(([title]) => title)],
    [numberOf(record, fa), ...ofPartner, ...sumCells.map(([, text]) => text)],
  ]
}

/**
 * An empty id gives undefined at once, without a request. The company is matched along with the
 * id.
 */
async function recordOf(fa: PageData, tbname: string, _id: unknown, fields: string[]): Promise<Doc | undefined> {
  if (!_id) return undefined
  const projectObj = { ...Object.fromEntries(fields.map((field) => [field, 1])), _id: 0 }
  const [partner] = await rowsOf({ tbname, matchObj: { _id, gid: companyOf(fa) }, projectObj, pageSize: 1 })
  return partner && withoutDefaults(partner, columnsOf(tbname))
}

/** Removes the values that the form of the partner's card has suggested, and that the user has not changed. */
function withoutDefaults(partner: Doc, columns: Column[]): Doc {
  const { nickname, username, address, liaisons = [] } = partner
  const isDefault = (id: string) => partner[id] === columns.find((column) => column.id === id)?.defaultVal
  // A default city stays if there is an address, which would be incomplete without it. A liaison
  // named like the contact loses his name but keeps his phone; the new list holds just the first
  // liaison, the one that `contactFields` reads.
  return {
    ...partner,
    username: nameUnlessSample(username, nickname),
    ...(isDefault('telphone') && { telphone: '' }),
    ...(isDefault('city') && !address && { city: '' }),
    ...(liaisons[0]?.name === nickname && { liaisons: [{ ...liaisons[0], name: '' }] }),
  }
}

/** A time is cut to its date, to fit the head. */
function partnerText(value: unknown, column?: Column) {
  // Three signs must come together: date or time in the column's id, a number, and more than ten
  // digits. So an `up_time` of 1700000000000 becomes 2023-11-15, while a long number in `telphone`
  // goes to `cellText`.
  const isTime = /date|time/i.test(column?.id ?? '') && typeof value === 'number' && String(value).length > 10
  return isTime ? formatDate(value, 'YYYY-MM-DD').data : cellText(value, column)
}
