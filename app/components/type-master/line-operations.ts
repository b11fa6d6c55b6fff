/** The user adds, changes and removes lines in the form of a record, such as the articles of a delivery. */
import { TYPED_LINES } from '#model/advances.ts'
import type { Doc } from '#model/request.ts'
import { REMOVED_KEY } from '#model/voucher.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { pricesIfPurchase } from '#app/common/record/purchase-prices.ts'
import { ownerId } from '#app/common/data/owner.ts'
import { hasPage } from '#app/common/page/page.ts'
import { describeRecords } from '#app/common/record/describe.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { lineTableAt } from '#app/tables.ts'
import { directoryOf } from '#app/kit/address.ts'
import { emptyLine } from '#app/common/record/record.ts'
import { answerFromPage } from './page-answer.ts'
import { columnAt } from './form.ts'
import type { Form, Operations } from './form.ts'
import { filledLine, lineToFill, pagesOf } from '#app/common/record/lines.ts'
import type { LineStart } from '#app/common/record/lines.ts'
import { findPerson } from './person.ts'

const lines = ({ myCol }: Form): Doc[] => (Array.isArray(myCol.detail) ? myCol.detail : (myCol.detail = []))

export const lineOperations: Operations = {
  async gotoAdd(form, ind) {
    const { myCol, fa } = form
    const refusal = whyNoMoreLines(form)
    if (da.share || refusal) return refusal && toast(refusal)
    const start: LineStart = { template: emptyLine(fa), isPieceWork: fa.isPieceWork === true }
    if (myCol.type === TYPED_LINES) return editLine(form, -1, start.template)

    const url = pickerOf(form, ind)
    if (!url) return
    da.ninIdArr = lines(form).flatMap(({ productId }) => productId?._id ?? [])
    if (fa.quote) da.mainTable = fa.quote
    if (fa.detail) da.mainDetail = fa.detail
    const answer = await answerFromPage<Doc | Doc[]>(form, 'selectData', () => form.$href(url, 1))
    if (!answer) return
    form.reportNow(1, 'valueCheck', myCol, '')
    if (fa.linesNameBy && !Array.isArray(answer)) return addPerson(form, await findPerson(fa, answer), start)
    const prices = pricesIfPurchase(fa, [answer].flat())
    form.pending.run(prices)
    start.priceOf = await prices
    if (!Array.isArray(answer)) {
      lines(form).push(lineToFill(answer, start))
      showLast(form)
      form.reportNow(-1, 'calculate', myCol, '')
      // the page on which the user has picked the record is still closing
      return form.$life.later(500, () => void form.$page.leave(() => editLine(form, lines(form).length - 1)))
    }
    if (!answer.length) return
    lines(form).push(...answer.map((item) => deepCopy(filledLine(item, start))))
    showLast(form)
    form.reportNow(answer.length - 1, 'calculate', myCol, 'addDetail')
  },

  toDetailEdit: (form, _ind, place: number) => editLine(form, place),

  async removeItem(form, _ind, place = -1) {
    const all = lines(form)
    const line = all.at(place)
    if (!line) return
    const isStored = Boolean(line._id || line.oldQuantity)
    if (isStored && !form.fa.storedLinesCanBeDeleted) return toast('不能删除已经保存过的项。')
    const question = { title: '提醒', content: '删除记录不可恢复，是否继续？', cancelText: '否', confirmText: '是' }
    if (!(await modal({ ...question, loses: describeRecords([line], form.fa.detail) }))) return
    const at = all.indexOf(line)
    // the form may have removed the line itself while the user read the question
    if (at < 0) return
    all.splice(at, 1)
    // the form may have loaded only some of the lines, so the server deletes only those that this list names
    if (line._id) form.myCol[REMOVED_KEY] = [...(form.myCol[REMOVED_KEY] ?? []), line._id]
    form.fa.page = Math.min(form.fa.page, pagesOf(all))
    form.reportNow(-1, 'calculate', form.myCol, '')
  },

  paginationChange(form, _ind, event?: { current: number }) {
    if (event) form.fa.page = event.current
  },

  toDetailList({ myCol, $href, $page }) {
    if (myCol._id && myCol.detail?.length)
      $href(`${directoryOf($page.route)}detail/List?ListSid=${myCol._id}&back=1`, 1)
    else toast('没有保存过的数据，无法用列表查看')
  },
}

/** In an attendance sheet each person has only one line. If there is one already, the form opens it. */
function addPerson(form: Form, person: Doc, { template }: LineStart) {
  const all = lines(form)
  const existingPlace = all.findIndex(({ productId }) => person._id && (productId?._id ?? productId) === person._id)
  if (existingPlace < 0) all.push({ ...template, productId: person, name: person.name })
  showLast(form)
  form.$life.later(
    500,
    () => void form.$page.leave(() => editLine(form, existingPlace < 0 ? all.length - 1 : existingPlace)),
  )
}

function whyNoMoreLines({ myCol, fa, leadToField }: Form) {
  if (myCol.used) return '本条记录已经被使用，不能增删。'
  if (myCol.type === '') return '请选择类型'
  const first = fa.tb_options!.columns[0]!
  if (fa.withoutPartner || myCol[`${first.id}_fid`]) return ''
  leadToField(first.id)
  return `没有选择${first.title}`
}

/** Returns the address of the list from which the user picks records for new lines, such as goods or open debts. */
function pickerOf(form: Form, ind: number) {
  const { toCardURL } = columnAt(form, ind)
  if (!toCardURL) return ''
  const hasLines = lineTableAt(toCardURL.slice(1, -1))
  const option = form.fa.quote?.cardNumBoxshow
    ? `editId=${ownerId(form.fa)}`
    : hasLines
      ? `SeMainId=${form.myCol.supplier_fid}`
      : `SeDetailId=${ownerId(form.fa)}`
  return `${toCardURL}List?${option}&back=1&sign=1`
}

function showLast({ fa, myCol }: Form) {
  fa.page = pagesOf(myCol.detail)
}

/** Returns an empty text for lines that only name a record: they have nothing to fill in, and no form. */
function linePageOf({ $page, myCol }: Form) {
  const directory = `${directoryOf($page.route)}detail`
  const [page, option] = myCol.type === TYPED_LINES ? ['EditLiberty', 'libertyId=liberty'] : ['Edit', 'tempId=temp']
  return hasPage(directory.slice(1), page) ? `${directory}/${page}?${option}&back=1` : ''
}

/** The user changes a line on its own page. `newLine` joins the record when he confirms it there. */
async function editLine(form: Form, place: number, newLine?: Doc) {
  const { myCol } = form
  const page = linePageOf(form)
  if (da.share || myCol.used || !page) return
  const line = newLine ?? lines(form)[place]
  da.tempData = deepCopy(line)
  const answer = await answerFromPage<Doc | ''>(form, 'addDetail', () => form.$href(page, 1))
  if (answer === undefined) return
  form.reportNow(1, 'valueCheck', myCol, '')
  if (!answer) return
  if (newLine) {
    lines(form).push(deepCopy(answer))
    showLast(form)
  } else {
    // meanwhile the form may have added or removed lines, or loaded all of them again after a colleague's save
    const all = lines(form)
    const at = all.findIndex((one) => one === line || (one._id && one._id === line!._id))
    all.splice(at < 0 ? all.length : at, 1, deepCopy(answer))
  }
  form.reportNow(place, 'calculate', myCol, '')
}
