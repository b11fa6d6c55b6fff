/** Some fields are filled on another page: there the user picks or adds a record, or ticks a position's rights. */
import type { Doc } from '#model/request.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { ownerId, ownerOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { placeOf } from '#app/tables.ts'
import { directoryOf } from '#app/kit/address.ts'
import { cancelOpening } from '#app/kit/pages.ts'
import { answerFromPage } from './page-answer.ts'
import { columnAt } from './form.ts'
import type { Form, Operations } from './form.ts'

export const pickers: Operations = {
  /** The combo box has not found the record: the user adds it. */
  async goToURL(form, ind) {
    const { goToURL, id } = columnAt(form, ind)
    if (!goToURL) return
    const text = encodeURIComponent(form.myCol[id] ?? '')
    const answer = await answerFromPage(form, 'listEvent', () =>
      form.$href(`${goToURL}${ownerId(form.fa)}&back=1&str=${text}`, 1),
    )
    // if the answer is not an array, the user has gone back before a record was saved
    if (!Array.isArray(answer)) return
    const [, , savedRecord, nameField] = answer
    if (!savedRecord?._id) return
    Object.assign(form.myCol, { [id]: savedRecord[nameField], [`${id}_fid`]: savedRecord._id })
  },

  async goToSelect(form, ind) {
    if (!columnAt(form, ind).gotoURL) return
    cancelOpening()
    // If the app can't learn which accounts are taken, the list of accounts does not open. Otherwise the user could
    // pick a taken account.
    const accountsTaken = await findTakenAccounts(form, ind).catch(() => undefined)
    if (!accountsTaken) return
    // only if the user is still on this page
    await form.$page.leave(() => pickRecord(form, ind, accountsTaken))
  },

  async goToSelArray(form, ind) {
    const { id } = columnAt(form, ind)
    da.tempData = deepCopy(form.myCol[id])
    const answer = await answerFromPage(form, 'selectData', () =>
      form.$href(`${directoryOf(form.$page.route)}ListArr?ListArrId=temp&back=1`, 1),
    )
    if (answer) form.myCol[id] = deepCopy(answer)
  },
}

async function pickRecord(form: Form, ind: number, accountsTaken: string[]) {
  const { gotoURL, type } = columnAt(form, ind)
  da.ninIdArr = accountsTaken
  const answer = await answerFromPage<Doc | Doc[]>(form, 'selectData', () =>
    form.$href(`${gotoURL}List?SelId=${ownerId(form.fa)}&back=1&sign=1`, 1),
  )
  const picked = [answer ?? []].flat() as Doc[]
  if (!picked.length) return
  if (type === 'selSupplierArr') fillWithAll(form, ind, picked)
  else fillWithOne(form, ind, picked[0]!)
  form.reportNow(1, 'valueCheck', form.myCol, '')
}

/**
 * Returns the accounts that the user can't pick because a record of the form's table has them already. For example,
 * an account belongs to only one member of staff.
 */
async function findTakenAccounts(form: Form, ind: number): Promise<string[]> {
  const { selTbname, id } = columnAt(form, ind)
  if (!placeOf(selTbname ?? '')?.data.pickedOnce) return []
  const { tbname } = form.fa
  const reference = `${id}_fid`
  const rows = await rowsOf({
    tbname,
    matchObj: { [reference]: { $nin: ['', null] }, ...ownerOf(form.fa) },
    projectObj: { [reference]: 1 },
  })
  return rows.map((row) => row[reference])
}

function fillWithAll(form: Form, ind: number, picked: Doc[]) {
  const { id } = columnAt(form, ind)
  form.myCol[`${id}_fids`] = picked.map(({ _id }) => _id)
  form.myCol[id] = picked.map(({ name }) => name).join(',')
}

/** Some columns let the picked record fill the next field, too. */
function fillWithOne(form: Form, ind: number, picked: Doc) {
  const { id, returnObj, selColNames = [] } = columnAt(form, ind)
  const [first, second] = selColNames as [string, string?]
  form.myCol[`${id}_fid`] = picked._id
  if (returnObj) return form.reportNow(ind, 'selectData', form.myCol, picked)
  form.myCol[id] = picked[first]
  if (second && !selColNames.includes('_id')) form.myCol[columnAt(form, ind + 1).id] = picked[second]
}
