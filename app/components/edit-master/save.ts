/** Saves a form: asks about a save whose answer got lost, sends what is not stored yet, then opens the next page. */
import { ownerOf } from '#app/common/data/owner.ts'
import { numberingOf } from '#model/numbers.ts'
import { lateSaveKeys, CORRECTS_KEY, NOT_STORED, RECORD_KEY } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { dropSamples } from '#app/common/record/samples.ts'
import { askForLastSave, unansweredSave, setSave } from '#app/common/record/setSave.ts'
import { whyLocked } from '#app/common/record/used.ts'
import { MAYBE_STORED, SAVED_BEFORE, NOTHING_TO_TELL } from '#app/common/request/failure.ts'
import { emit } from '#app/kit/bus.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import { navigateBack } from '#app/kit/pages.ts'
import { hideKeyboard } from '#app/kit/phone.ts'
import { columnsOf, idsOf, nameField } from '#app/common/record/columns.ts'
import { saveWithoutLines } from './without-lines.ts'
import { finishAndCheck } from './checks.ts'
import { afterSave } from './after-save.ts'
import { isRestorable, handsRecordBack, endDraft, keepDraft } from './draft.ts'
import type { Editor } from './editor.ts'
import { leadToPartner } from './missing.ts'
import { reload } from './reload.ts'

const SAVE_AGAIN_AFTER = 2000

/** Returns the record once all is stored, or else nothing. With `callerLeads` the caller says what comes next. */
export async function saveRecord(
  editor: Editor,
  callerLeads: unknown,
  record: Doc,
  runsAllChecks = false,
): Promise<Doc | undefined> {
  if (editor.phase !== 'typing') return undefined
  if (editor.locked) return void toast(whyLocked(record))
  // what is typed from now on would not be stored
  hideKeyboard()
  editor.offersPrinter = runsAllChecks
  return whileSaving(editor, async (showSign) => {
    let isStored = await askWhetherStored(editor, record).catch(tellMaybeStored)
    if (!isStored) {
      // the user has closed the form: when he opens it again, he finds the record as a draft
      if (editor.$life.ended && isRestorable(editor)) return undefined
      if (!(await finishAndCheck(editor, runsAllChecks))) return undefined
      showSign()
      isStored = await storeRecord(editor, record)
    }
    return isStored ? goOnAfterSave(editor, record, callerLeads) : undefined
  })
}

const tellMaybeStored = () => {
  toast(MAYBE_STORED)
  throw NOTHING_TO_TELL
}

/** Asks what became of a save whose answer got lost, once the phone has a network again or the user is leaving. */
export async function finishLastSave(editor: Editor, { isLeaving }: { isLeaving: boolean }) {
  if (editor.phase !== 'typing' || editor.askingForLastSave || !unansweredSave(editor.myCol)) return
  if (isLeaving) editor.offersPrinter = false
  // if this request fails, no message appears yet: on leaving the form the user reads that the record may be stored
  const finished = finishIfStored(editor, isLeaving).catch(() => {})
  if (!isLeaving) return
  let stopWaiting = () => {}
  const hasWaitedEnough = new Promise<void>((resolve) => (stopWaiting = resolve))
  await waitFor(Promise.race([finished, hasWaitedEnough]), '正在更新...', stopWaiting)
}

async function finishIfStored(editor: Editor, isLeaving: boolean) {
  const { myCol: record, fa, $life, $page } = editor
  const otherFormWaits = !isLeaving && handsRecordBack(fa.opid)
  const isStored = await askWhetherStored(editor, record)
  // the user has tapped 保存 meanwhile: that save waits for the same answer, and goes on with it
  if (editor.phase !== 'typing') return
  if (!isStored) return toast(lateSaveKeys(record).length ? SAVED_BEFORE : NOT_STORED)
  // the user is picking something for the form on another page, or is in the middle of a word
  const staysOpen = !$page.isFront() || (!isLeaving && editor.focusedField())
  if (!$life.ended && staysOpen) return afterSave(fa, record)
  const saved = await whileSaving(editor, () => goOnAfterSave(editor, record, otherFormWaits))
  if (saved && otherFormWaits) await passToWaitingForm(editor, record)
}

/** The waiting form lies two pages back, behind the list from which the record could have been picked. */
export const passToWaitingForm = ({ $page }: Editor, record: Doc) =>
  $page.leave(() => {
    emit('selectData', record)
    return navigateBack(2)
  })

const offerSave = (fa: PageData, isOffered: boolean) => {
  if (fa.tool.save) fa.tool.save.check = isOffered
}

/** Shows the waiting sign while `work` runs; `showSign` shows it again after a message to the user. */
async function whileSaving(editor: Editor, work: (showSign: () => void) => Promise<Doc | undefined>) {
  const { fa, $life } = editor
  editor.phase = $life.ended ? 'left' : 'saving'
  offerSave(fa, false)
  // a failed request tells the user why, and then throws `false`, which is not logged
  const run = (showSign = () => {}) => work(showSign).catch((reason) => void (reason && console.error(reason)))
  const saved = await ($life.ended ? run() : waitFor(run, '正在更新...', () => (editor.phase = 'left')))
  if (!saved) {
    offerSave(fa, true)
    da.byValue = ''
  }
  da.myif = 1
  editor.phase = 'typing'
  return saved
}

/** Returns whether a save whose answer got lost has stored all that is on the form. */
async function askWhetherStored(editor: Editor, record: Doc): Promise<boolean> {
  editor.askingForLastSave ??= askForLastSave(editor, record).finally(() => (editor.askingForLastSave = undefined))
  const lastSave = await editor.askingForLastSave
  if (!lastSave) return false
  // The form makes codes such as "CGB1" from other fields. They count as not stored, so that the form makes them anew
  // when the user changes those fields.
  const numbers = Object.fromEntries(Object.keys(editor.generated).map((id) => [id, '']))
  editor.loaded = { ...lastSave.stored, ...numbers }
  editor.untouched = lastSave.stored
  return !lastSave.isChanged
}

async function storeRecord(editor: Editor, record: Doc): Promise<boolean> {
  const { fa, generated } = editor
  da.myif = 0
  if (!record._id) dropSamples(record, fa.memory.samples)
  // most tables keep the writer's name in `nickname`; in some, `nickname` is the name of the record itself
  if (nameField(fa) !== 'nickname') record.nickname ||= da.userInfo.nickname
  // the form could not make these numbers: their keys in `generated` tell the server to do so
  for (const column of columnsOf(fa))
    if (numberingOf(column) && !record[column.id]) generated[column.id] = record[column.id]
  // if the form is still making lines, it drops them: they come too late for this save
  if (editor.made) editor.made.turn++
  // a stored voucher is saved by `setSave`, even if it has no lines
  if (record._id && fa.detail?.headArr) record.detail ||= []
  const hasLines = Array.isArray(record.detail)
  const onOvertaken = (_id: string) => reload(editor, _id)
  const answer = hasLines ? setSave(fa, record, 'edit', generated, onOvertaken) : saveWithoutLines(editor, record)
  // the draft now says that the save was sent: the phone may end the app before the answer comes
  keepDraft(editor)
  const isStored = Boolean(await answer)
  if (hasLines && !isStored) leadToPartner(editor, record)
  return isStored
}

/** After a save: leads the user to a printer or, unless `callerLeads`, back to the page before. */
async function goOnAfterSave(editor: Editor, record: Doc, callerLeads: unknown) {
  const { fa } = editor
  delete record[RECORD_KEY]
  delete record[CORRECTS_KEY]
  editor.loaded = deepCopy(record)
  endDraft(editor)
  editor.matchObj = { ...ownerOf(fa), _id: record._id }
  if (!(await afterSave(fa, record))) return undefined
  const prints = editor.offersPrinter && Array.isArray(record.detail)
  if (callerLeads) offerSave(fa, true)
  // the button 保存 comes back late, so that a second tap by mistake does not save again before the printers are shown
  if (prints) later(SAVE_AGAIN_AFTER, () => offerSave(fa, true))
  if (prints) editor.tellPage(-1, 'navbar', { tbd: 'getPrinting' }, 'mainClick')
  else if (!callerLeads) editor.tellPage(-1, 'listEvent', record, idsOf(fa)[0])
  // the user may be looking at the list already
  if (editor.phase === 'left') emit('listEvent', record)
  return record
}
