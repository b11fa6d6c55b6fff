/** The option in the address of a form, for example `Edit?_id=…`, decides how the form gets its record. */
import { DAY, now } from '#model/clock.ts'
import { pieceRate } from '#model/piece-rate.ts'
import type { Doc } from '#model/request.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { ownStaff, goToCompanyOfRecord, loadShare } from '#app/common/session/company.ts'
import { GONE } from '#app/common/request/failure.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { ownRights, recordFilter } from '#app/common/page/rights.ts'
import { explainMissingStaff } from './applicant.ts'
import { runChecks } from './checks.ts'
import { columnsOf, idsOf, tidied } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'
import { loadRecord, requestFor } from './load.ts'
import { emptyLine, fillDefaults } from '#app/common/record/record.ts'

interface Mode {
  /** Returns the record, or the text that the user reads in place of the form. */
  load: (editor: Editor, optionid: string) => Promise<Doc | string> | Doc | string
  /** The right without which the form is locked. The user needs none for lines and for his own requests. */
  needs?: 'add' | 'edit'
  /**
   * The form to which the record goes. "picker": the form for which the user is picking a record, such as a customer.
   * "form": the form of the record to which this line belongs.
   */
  passesTo?: 'picker' | 'form'
  namesNoGoods?: boolean
}

const modes: Record<string, Mode> = {
  id: { load: newRecord, needs: 'add' }, // from a menu, a list or a field
  addId: { load: newRecord, needs: 'add', passesTo: 'picker' }, // from a list where the user picks a record
  _id: { load: storedRecord, needs: 'edit' },
  EditId: { load: ownRecord }, // the user's own résumé
  shareId: { load: sharedRecord },
  tempId: { load: pickedLine, passesTo: 'form' },
  libertyId: { load: typedLine, passesTo: 'form', namesNoGoods: true },
  selDetailId: { load: pieceWork, needs: 'add' },
  guId: { load: application }, // from the list of the user's own applications
  fkId: { load: complaint }, // about another user, or to the firm that runs the app
}

export const modeOf = (opid: string): Partial<Mode> => (Object.hasOwn(modes, opid) ? modes[opid]! : {})

async function storedRecord(editor: Editor, optionid: string) {
  const { fa } = editor
  if (fa.M_action !== 'XiuGai') return prefilledRecord(editor)
  const record = await loadRecord(fa, recordFilter(fa, optionid))
  if (!record) return openInItsCompany(editor, optionid)
  // a stored record keeps its type, and the customer, supplier or worker for whom it was made
  if (record[`${idsOf(fa)[0]}_fid`]) setColumns(editor, ['type', 'supplier'], { readOnly: true })
  return keepLoaded(editor, record)
}

/** If the record is in another of the user's companies, the page opens anew, with his rights in that company. */
async function openInItsCompany(editor: Editor, _id: string) {
  const { fa } = editor
  if (fa.mainID === 'uid' || !(await goToCompanyOfRecord(editor, fa.tbname, _id))) return GONE
  editor.reopenPage()
  return ''
}

async function ownRecord(editor: Editor, optionid: string) {
  const [own] = await rowsOf(requestFor(editor.fa, { uid: optionid }))
  return own ? keepLoaded(editor, own) : prefilledRecord(editor)
}

async function sharedRecord(editor: Editor, optionid: string) {
  const { fa } = editor
  const share = await loadShare(optionid, editor.$life)
  const [_id] = [share?.dataIds ?? []].flat()
  if (!_id) return '分享已过期！'
  editor.matchObj = recordFilter(fa, _id)
  const record = await loadRecord(fa, editor.matchObj)
  return record ? keepLoaded(editor, record) : GONE
}

function pickedLine(editor: Editor) {
  setColumns(editor, ['name', 'size'], { hidden: true, readOnly: true })
  return lineFromItsForm()
}

function typedLine(editor: Editor) {
  for (const column of columnsOf(editor.fa))
    if (column.type === 'cardObj') Object.assign(column, { hidden: true, type: 'text' })
  setColumns(editor, ['unitpriceoption', 'conUnit'], { hidden: true })
  setColumns(editor, ['name', 'size'], { hidden: false, readOnly: false })
  return lineFromItsForm()
}

/** New piece work. The user has picked lines of deliveries, and each becomes a line of the work. */
function pieceWork(editor: Editor) {
  const { fa } = editor
  const record = fillDefaults(fa.Col as Doc, columnsOf(fa))
  const template = emptyLine(fa)
  fa.M_action = 'TianJia'
  const pickedLines: Doc[] = [da.tempData || []].flat()
  da.tempData = ''
  record.detail = pickedLines.map((line) => pieceRate(line, deepCopy(template)))
  if (pickedLines.length) editor.filledBefore = ['detail']
  return record
}

/** A request for leave or money names the worker who asks: the user, or a colleague for whom the user enters it. */
function newRecord(editor: Editor): Doc | Promise<Doc | string> {
  const writer = columnsOf(editor.fa).find(({ isWriter }) => isWriter)
  return writer ? recordOfStaff(editor, writer.id, prefilledRecord(editor)) : prefilledRecord(editor)
}

async function recordOfStaff(editor: Editor, id: string, record: Doc): Promise<Doc | string> {
  const { opid, tbname } = editor.fa
  if (!da.staffData) await ownStaff(true)
  // a user who may edit such requests can enter them for colleagues, too, but not from the list of his own requests
  const isClerk = opid === 'id' && ownRights(tbname).edit
  if (isClerk) setColumns(editor, [id], { readOnly: false })
  else if (!da.staffData) return explainMissingStaff(editor)
  const { name = '', _id = '' } = da.staffData || {}
  return withDates(editor, Object.assign(record, { [id]: name, [`${id}_fid`]: _id }))
}

async function application(editor: Editor) {
  const record = await newRecord(editor)
  return typeof record === 'string' ? record : withDates(editor, record)
}

/** Until the user changes it, a loan or claim has today's date, and leave begins now and lasts a day. */
function withDates(editor: Editor, record: Doc) {
  const ids = idsOf(editor.fa)
  if (ids.includes('startDate')) record.startDate = now()
  if (ids.includes('endDate')) record.endDate = (record.startDate || now()) + DAY
  fillDependentFields(editor)
  return record
}

function complaint(editor: Editor) {
  const { nickname, _id } = da.userInfo
  return Object.assign(prefilledRecord(editor), { supplier: nickname, supplier_fid: _id })
}

function prefilledRecord(editor: Editor): Doc {
  const { fa } = editor
  const record = fa.Col as Doc
  const first = idsOf(fa)[0]!
  fillDefaults(record, columnsOf(fa))
  const { name, friend } = filledOnPageBefore(editor)
  if (name) record[first] = tidied(fa, columnsOf(fa)[0]!, name)
  if (friend) {
    record[`${first}_fid`] = friend
    fillDependentFields(editor)
  }
  return record
}

const fillDependentFields = (editor: Editor) =>
  editor.pending.later(1000, () => runChecks(editor, 0, Infinity, 'fill'), 'fill')

/** `da` may hold a name and a friend for a new record. The form ignores them unless they are also in its address. */
function filledOnPageBefore({ $page }: Editor) {
  const { byValue, tempData } = da
  const { str, friend } = $page.options
  da.byValue = ''
  if (tempData?.tbname) da.tempData = ''
  const isForThisPage = tempData?.tbname && friend === tempData.nickname_fid
  return { name: str && byValue, friend: isForThisPage && friend }
}

function keepLoaded(editor: Editor, record: Doc) {
  editor.loaded = deepCopy(record)
  return record
}

function lineFromItsForm(): Doc {
  const record = deepCopy(da.tempData) || {}
  da.tempData = ''
  return record
}

function setColumns({ fa }: Editor, ids: string[], settings: object) {
  for (const column of columnsOf(fa)) if (ids.includes(column.id)) Object.assign(column, settings)
}
