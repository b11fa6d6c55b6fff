/** The app stores unsaved input on the phone as a draft, because phones often end apps that are out of sight. */
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { SAVED_BEFORE } from '#app/common/request/failure.ts'
import { askForLastSave, unansweredSave } from '#app/common/record/setSave.ts'
import { writeAddress } from '#app/kit/address.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { tryToLock } from '#app/kit/window-lock.ts'
import { getStorage, keysUnder, removeStorage, setStorage } from '#app/kit/storage.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { afterSave } from './after-save.ts'
import type { Editor } from './editor.ts'
import { describeConflicts, mergeIntoForm } from './reload.ts'
import { modeOf } from './modes.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { isTyped } from '#app/common/record/record.ts'
import { describeRecords } from '#app/common/record/describe.ts'
import { DRAFTS, isFresh } from '#app/common/record/drafts.ts'

/** A form that hands its record to an earlier page keeps no draft: after a restart no page waits for the record. */
export const handsRecordBack = (opid: string) => Boolean(modeOf(opid).passesTo)

/** Whether a form opens with the user's draft. If he has just picked its lines in a list, it opens with these lines. */
export const isRestorable = ({ fa, filledBefore }: Editor) => !filledBefore.length && !handsRecordBack(fa.opid)

interface Draft extends Pick<Editor, 'generated' | 'sources' | 'made'> {
  uid: string
  at: number
  record: Doc
  /** A stored record as it was before the user changed it. */
  before?: Doc
  memory: Doc
}

/** Leaves out the options that tell from which page the user came: he finds his draft on any way to the form. */
function keyOf({ fa, $page: { route, options } }: Editor) {
  const { id: _id, guId: _guId, back: _back, ...own } = options
  return DRAFTS + writeAddress({ route, options: { ...own, gid: fa.gid ?? '' } })
}

export const isUnsaved = (editor: Editor) =>
  editor.ready && !editor.locked && isTyped(editor, editor.myCol, editor.untouched)

/** Runs when the app goes out of sight, when the form closes, and when a save is sent. */
export function keepDraft(editor: Editor) {
  forgetOldDrafts()
  const { fa, myCol: record, generated, sources, made, untouched: before } = editor
  // a locked form leaves earlier drafts alone: forms are also locked if the app could not load the user's rights
  if (!editor.ready || editor.locked) return
  if (handsRecordBack(fa.opid) || !(unansweredSave(record) || isUnsaved(editor))) return forgetDraft(editor)
  const draft = { uid: editor.writer, at: now(), record, generated, sources, made, memory: fa.memory }
  storeDraft(editor, record._id ? { ...draft, before } : draft)
}

function forgetOldDrafts() {
  for (const key of keysUnder(DRAFTS))
    if (!Object.values(getStorage<Record<string, Draft>>(key)!).some(isFresh)) removeStorage(key)
}

export function endDraft(editor: Editor) {
  // an unanswered save keeps its draft, so that the next form asks the server whether the record is stored
  if (unansweredSave(editor.myCol)) return
  editor.untouched = deepCopy(editor.myCol)
  forgetDraft(editor)
}

/** A form that is still loading has not read its draft yet: it leaves the draft alone. */
const forgetDraft = (editor: Editor) => void (editor.ready && storeDraft(editor))

/** Stores this form's draft, or removes it if none is given. Other windows with the same form keep their drafts. */
function storeDraft(editor: Editor, draft?: Draft) {
  const otherDrafts = draftsOf(editor).filter(([key]) => key !== editor.formKey)
  const drafts = draft ? [...otherDrafts, [editor.formKey, draft]] : otherDrafts
  if (drafts.length) setStorage(keyOf(editor), Object.fromEntries(drafts))
  else removeStorage(keyOf(editor))
}

/** The drafts of this page by all users of the phone, each with the `formKey` of its form. */
const draftsOf = (editor: Editor): [string, Draft][] =>
  Object.entries(getStorage<Record<string, Draft>>(keyOf(editor)) ?? {}).filter(([, draft]) => isFresh(draft))

/** Returns the user's newest draft, but leaves out drafts of forms that are still open in this or another window. */
async function findDraft(editor: Editor): Promise<Draft | undefined> {
  const ownDrafts = draftsOf(editor).filter(([, { uid, record }]) => uid === da.uid && isForSameWorker(editor, record))
  for (const [key, draft] of ownDrafts.sort(([, one], [, other]) => other.at - one.at))
    if (await tryToLock(key, editor.$life)) {
      editor.formKey = key
      return draft
    }
  return undefined
}

/** The draft of a colleague's leave or loan does not appear in the form in which the user asks for his own. */
const isForSameWorker = ({ fa, myCol }: Editor, record: Doc) =>
  columnsOf(fa).every(
    ({ id, isWriter, readOnly }) => !isWriter || !readOnly || record[`${id}_fid`] === myCol[`${id}_fid`],
  )

/** Returns "filled" if the draft is now on a form for a new record, and "over" if this form closes. */
export async function restoreDraft(editor: Editor): Promise<'filled' | 'over' | undefined> {
  if (!isRestorable(editor)) return undefined
  const draft = await findDraft(editor)
  if (!draft) return undefined
  const { fa, myCol } = editor
  const { record, generated, sources, memory } = draft
  const lastSave = unansweredSave(record) && (await askForLastSave({ fa, generated }, record))
  // the user has closed the form meanwhile: the next one gets the draft
  if (editor.$life.ended) return 'over'
  if (lastSave && !lastSave.isChanged) {
    storeDraft(editor)
    toast(`之前的内容已经保存：${describeRecords([record], fa)}`)
    await afterSave(fa, record)
    editor.reopenPage()
    return 'over'
  }
  const before = lastSave?.stored ?? draft.before
  if (before && myCol._id === record._id) return restoreChanges(editor, { before, record })
  // This form is for a new record. If the draft's record is already stored, the app asks whether to go on changing it.
  const wantsDraft = !before || (await askToContinue(editor, record))
  if (wantsDraft === false) return void storeDraft(editor)
  const hasGoneBack = wantsDraft === undefined
  if (hasGoneBack) {
    void editor.$page.leave()
    return 'over'
  }
  Object.assign(myCol, record)
  // the form makes its lines anew: the records of which they were made may have changed since
  const made = draft.made && { ...draft.made, isComplete: false }
  Object.assign(editor, { generated, sources, made, ...(before && { loaded: before, untouched: deepCopy(before) }) })
  fa.memory = memory
  toast('已恢复上次没有保存的内容')
  return 'filled'
}

const askToContinue = ({ fa }: Editor, record: Doc) =>
  modal({
    content: `${fa.tb_options!.tbname} ${describeRecords([record], fa)}\n${SAVED_BEFORE}`,
    confirmText: '继续修改',
    cancelText: '放弃修改',
  })

/** A colleague may have changed the record since the draft was made. */
function restoreChanges(editor: Editor, { before, record }: Required<Pick<Draft, 'before' | 'record'>>): undefined {
  if (editor.locked) return undefined
  const conflicts = mergeIntoForm(editor, { before, mine: record, theirs: deepCopy(editor.myCol) })
  if (conflicts.length) void modal({ title: '提示', content: describeConflicts(conflicts), showCancel: false })
  else toast('已恢复上次没有保存的内容')
  return undefined
}
