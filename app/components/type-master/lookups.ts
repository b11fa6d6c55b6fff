/** While the user types in a combo box, it offers stored values, and finds the record that he means. */
import { ownerId, ownerOf } from '#app/common/data/owner.ts'
import type { Datar, Doc, Filter, ZuvEvt } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { tidied } from '#app/common/record/columns.ts'
import { isAlike } from '#app/common/record/record.ts'
import { like, apartOrTogether, wordsIn } from '#app/common/request/search-text.ts'
import { zuvData } from '#app/common/request/request.ts'
import { isSet } from '#app/fields/conditions.ts'
import { toast } from '#app/kit/dialogs.ts'
import { columnAt } from './form.ts'
import type { Form, Operations } from './form.ts'

/** Two records count as the same article if their first fields are equal. */
const FIELDS_COMPARED = 6

export const lookups: Operations = {
  inputChange(form, ind, text: string) {
    const column = columnAt(form, ind)
    if (column.source && !column.datar) form.reportNow(ind, 'calculate', form.myCol, column.id)
    return lookUp(form, ind, text, 1)
  },
  pullInput: (form, ind, [text, page]: [string, number]) => lookUp(form, ind, text, page),
}

/** Whether the field refers to a record of another table. The record's id then stands in a second field, `…_fid`. */
export const linksRecord = ({ datar }: Column, tbname: string) => Boolean(datar?.tbname && datar.tbname !== tbname)

const newestLookup = new WeakMap<Doc, number>()
let lookupsSoFar = 0

async function lookUp(form: Form, ind: number, text: string, page: number) {
  const column = columnAt(form, ind)
  const isSameTable = !linksRecord(column, form.fa.tbname)
  const datar = column.datar ? queryFor(form, ind, text, page) : queryForEarlierValues(form, column, text)
  if (!datar) return

  const turn = ++lookupsSoFar
  newestLookup.set(column, turn)
  const envelope: ZuvEvt = { datar, isLoad: 'loading', list: [] }
  form.isLoad = 'loading'
  const found: Doc[] | false | undefined = await zuvData(envelope).catch(() => undefined)
  // the user has typed on: the answer to his newer text counts
  if (newestLookup.get(column) !== turn) return
  const rows = found || []
  // after a failed request the list offers to load again, and not to add the record, which may exist already
  if (column.datar) form.isLoad = found === undefined ? 'failed' : (envelope.isLoad ?? '')
  else form.isLoad = ''
  if (!column.datar) return offer(form, column, rows, column.id, true)
  if (isSameTable) offerFromSameTable(form, rows, page)
  else offerFromOtherTable(form, column, rows, text, page)
}

function offer(form: Form, { id, source = [] }: Column, rows: Doc[], field: string, keepsOffered: boolean) {
  const offered = keepsOffered ? (form.candidates[id] ?? source) : []
  form.candidates[id] = [...new Set([...offered, ...rows.map((row) => row[field])].filter(isSet))]
}

/**
 * The form's first fields offer the values of the stored records that were found.
 * If the user adds an article that is stored already, the form goes on with the stored one.
 */
function offerFromSameTable(form: Form, rows: Doc[], page: number) {
  if (rows.length)
    for (const column of firstColumns(form.fa)) if (!column.hidden) offer(form, column, rows, column.id, page > 1)
  if (rows.length === 1 && isSameArticle(form, rows[0]!)) editExisting(form, rows[0]!)
}

const firstColumns = (fa: PageData) => fa.tb_options!.columns.slice(0, FIELDS_COMPARED)

const isSameArticle = ({ fa, myCol }: Pick<Form, 'fa' | 'myCol'>, found: Doc) =>
  firstColumns(fa).every(({ id }) => String(found[id] ?? '') === String(myCol[id] ?? ''))

/** Forms that have gone on with a stored article: the article, and what the user had entered before. */
const switchedForms = new WeakMap<PageData, { found: Doc; entered: Doc; title: string }>()

function editExisting(form: Form, found: Doc) {
  const { fa, myCol } = form
  if (!fa.sign || myCol._id === found._id) return
  toast('该商品已经存在，将新增切换至编辑')
  switchedForms.set(fa, { found, entered: { ...myCol }, title: fa.config.title })
  fa.M_action = 'XiuGai'
  fa.config.title = `${fa.tb_options!.tbname}-编辑`
  Object.assign(myCol, found)
  form.reportNow(-1, 'found', myCol, '')
}

/** If the user then types another size, for example, he adds a new article, and no longer edits the stored one. */
export function addUnlessSame({ fa, myCol }: Pick<Form, 'fa' | 'myCol'>) {
  const switched = switchedForms.get(fa)
  if (!switched) return
  // a dictated name ends with a full stop until the user leaves the field
  const tidyFields = firstColumns(fa).map((column) => [column.id, tidied(fa, column, myCol[column.id])])
  if (isSameArticle({ fa, myCol: Object.fromEntries(tidyFields) }, switched.found)) return
  switchedForms.delete(fa)
  const { found, entered, title } = switched
  for (const id of Object.keys(found)) if (isAlike(myCol[id], found[id])) myCol[id] = entered[id]
  fa.M_action = 'TianJia'
  fa.config.title = title
  toast('已改为新增商品，请核对价格')
}

function offerFromOtherTable(form: Form, column: Column, rows: Doc[], text: string, page: number) {
  const field = shownField(column)
  if (rows.length) offer(form, column, rows, field, page > 1)
  // the user may have typed on meanwhile
  if (!text || String(form.myCol[column.id] ?? '') !== text) return
  const exactMatches = rows.filter((row) => String(row[field] ?? '') === text)
  if (exactMatches.length === 1) setRecordId(form, column, exactMatches[0]!)
}

function setRecordId(form: Form, { id }: Column, found: Doc) {
  form.myCol[`${id}_fid`] = found._id
}

/** The combo box shows the field that `datar` loads, or the table's first field if `datar` loads several. */
export function shownField({ datar, colArr }: Column) {
  const loadedFields = Object.entries(datar?.projectObj ?? {}).filter(
    ([field, choice]) => choice === 1 && field !== '_id',
  )
  return loadedFields.length === 1 ? loadedFields[0]![0] : (colArr?.[1][0] ?? '_id')
}

/** The first typed word is searched in the first field of the searched table, the second word in its second field. */
function queryFor(form: Form, ind: number, text: string, page: number): Datar | undefined {
  const { datar, colArr } = columnAt(form, ind)
  if (!ownerId(form.fa) || !colArr || !datar) return undefined
  const formColumns = form.fa.tb_options!.columns
  const words: Filter = {}
  wordsIn(text).forEach((word, place) => {
    const field = colArr[1][place]
    if (field && typeof form.myCol[formColumns[place]?.id ?? ''] === 'string') words[field] = like(word)
  })
  return {
    M_action: 'ChaXun',
    pageSize: 20,
    ...datar,
    tbname: datar.tbname ?? form.fa.tbname,
    matchObj: { ...datar.matchObj, ...ownerOf(form.fa), ...apartOrTogether(text, words, colArr[1][0]!) },
    page,
  }
}

const queryForEarlierValues = ({ fa }: Form, { id }: Column, text: string): Datar => ({
  tbname: fa.tbname,
  matchObj: { [id]: like(wordsIn(text)[0]!), ...ownerOf(fa) },
  projectObj: { [id]: 1 },
  M_action: 'ChaXun',
  page: 1,
  pageSize: 500,
})

/** The user leaves the field: the form finds the partner whose name he has typed. */
export async function findPartner(form: Form, column: Column) {
  const { id, title, datar } = column
  const name = form.myCol[id]
  if (id !== 'supplier' || !datar?.tbname || !name || form.myCol[`${id}_fid`]) return
  const found: Doc[] =
    (await zuvData({
      datar: {
        M_action: 'ChaXun',
        ...datar,
        tbname: datar.tbname,
        matchObj: { [shownField(column)]: name, ...ownerOf(form.fa) },
        projectObj: { vis_d: 0 },
      },
      list: [],
    }).catch(() => null)) || []
  if (!found.length || form.myCol[id] !== name) return
  setRecordId(form, column, found[0]!)
  if (found.length > 1) toast(`发现${found.length} 个 ${title}姓名为 ${name} 的记录，默认选择第一项`)
}
