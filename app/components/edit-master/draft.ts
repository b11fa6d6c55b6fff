/** What the user has entered and not saved. It outlives the app, which phones end when it is out of sight. */
import { DAY, now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { Save } from '#model/voucher.ts'
import { da } from '#app/common/data/da.ts'
import { rememberSave, unansweredSave } from '#app/common/record/setSave.ts'
import { writeAddress } from '#app/kit/address.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { take } from '#app/kit/held.ts'
import { getStorage, keysUnder, removeStorage, setStorage } from '#app/kit/storage.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'
import { bothChanged, putBack } from './reload.ts'
import { modeOf } from './modes.ts'
import { changes } from '#app/common/record/record.ts'

/** The page that waits for such a record does not wait any more once the app has ended. */
const isPassedOn = (opid: string) => Boolean(modeOf(opid).passesTo)

interface Draft extends Pick<Editor, 'generated' | 'sources' | 'tried' | 'made'> {
  uid: string
  at: number
  record: Doc
  /** Of a stored record, how it was before its user changed it. */
  before?: Doc
  /** See the page's data. */
  memory: Doc
  /** A save whose answer never came. */
  save?: Save
}

const DRAFTS = 'draft '
const keyOf = ({ $page }: Editor) => DRAFTS + writeAddress($page)

const isFresh = ({ at }: Draft) => now() - at <= DAY

/** Numbers and sums that the form fills in by itself are no work. */
export function isUnsaved({ fa, myCol, untouched, generated, ready, locked }: Editor): boolean {
  if (!ready || locked) return false
  const entered = changes(myCol, untouched)
  return columnsOf(fa).some(
    ({ id, hidden, readOnly }) => id in entered && !hidden && !readOnly && entered[id] !== generated[id],
  )
}

export function keepDraft(editor: Editor) {
  forgetOld()
  const { fa, myCol: record, generated, sources, tried, made, untouched: before } = editor
  if (!editor.ready) return
  // the address of the page leads back to the form as it was opened
  const isFound = !record._id || record._id === editor.$page.options._id
  if (!isFound || isPassedOn(fa.opid) || !isUnsaved(editor)) return forgetDraft(editor)
  const known = { generated, sources, tried, made, memory: fa.memory }
  const draft: Draft = { uid: da.uid, at: now(), record, ...known, save: unansweredSave(record) }
  put(editor, record._id ? { ...draft, before } : draft)
}

/** A form that nobody has opened again would keep its draft for ever. */
function forgetOld() {
  for (const key of keysUnder(DRAFTS))
    if (!Object.values(getStorage<Record<string, Draft>>(key)!).some(isFresh)) removeStorage(key)
}

/** One that has not come to its form yet stays. */
export const forgetDraft = (editor: Editor) => void (editor.ready && put(editor))

/** Several windows may have a new record of the same kind open: each keeps its own. */
function put(editor: Editor, draft?: Draft) {
  const { [editor.formKey]: _own, ...others } = draftsOf(editor)
  const drafts = draft ? { ...others, [editor.formKey]: draft } : others
  if (Object.keys(drafts).length) setStorage(keyOf(editor), drafts)
  else removeStorage(keyOf(editor))
}

/** By the keys of their forms, the newest first. */
const draftsOf = (editor: Editor): Record<string, Draft> =>
  Object.fromEntries(
    Object.entries(getStorage<Record<string, Draft>>(keyOf(editor)) ?? {})
      .filter(([, draft]) => draft?.record && draft.uid === da.uid && isFresh(draft))
      .sort(([, one], [, other]) => other.at - one.at),
  )

/** The last one that no other form has, in this window or another. */
async function freeDraft(editor: Editor): Promise<Draft | undefined> {
  for (const [key, draft] of Object.entries(draftsOf(editor))) if (await take(key)) return draft
  return undefined
}

/** Puts it back onto a form that was opened as that one was. Answers whether there is a new record to go on with. */
export async function takeDraft(editor: Editor, opid: string): Promise<boolean> {
  if (editor.begunWith.length || isPassedOn(opid)) return false
  const draft = await freeDraft(editor)
  if (!draft) return false
  const { before } = draft
  if (draft.save) rememberSave(editor.myCol, draft.save)
  if (before) return takeChanges(editor, { ...draft, before })
  const { record, generated, sources, tried, memory } = draft
  Object.assign(editor.myCol, record)
  // what lines were made of may have changed since
  const made = draft.made && { ...draft.made, isComplete: false }
  Object.assign(editor, { generated, sources, tried, made })
  editor.fa.memory = memory
  toast('已恢复上次没有保存的内容')
  return true
}

/** Somebody else may have stored the record meanwhile. */
function takeChanges(editor: Editor, { before, record }: Required<Pick<Draft, 'before' | 'record'>>): false {
  if (editor.locked) return false
  const both = putBack(editor, { before, mine: record, theirs: deepCopy(editor.myCol) })
  if (both.length) void modal({ title: '提示', content: bothChanged(both), showCancel: false })
  else toast('已恢复上次没有保存的内容')
  // a stored record has its numbers and its lines
  return false
}
