/** What the user has entered and not saved. It outlives the app, which phones end when it is out of sight. */
import { DAY, now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { SAVED_BEFORE } from '#app/common/request/failure.ts'
import { learnLast, openSave } from '#app/common/record/setSave.ts'
import { writeAddress } from '#app/kit/address.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { take } from '#app/kit/held.ts'
import { getStorage, keysUnder, removeStorage, setStorage } from '#app/kit/storage.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { conclude } from './conclude.ts'
import type { Editor } from './editor.ts'
import { bothChanged, putBack } from './reload.ts'
import { modeOf } from './modes.ts'
import { isTyped } from '#app/common/record/record.ts'
import { which } from '#app/common/record/which.ts'

/** The page that waits for such a record does not wait any more once the app has ended. */
export const isPassedOn = (opid: string) => Boolean(modeOf(opid).passesTo)

/** Whether a form that is closed in doubt tells what became of it when such a one opens again. */
export const comesBack = ({ fa, begunWith }: Editor) => !begunWith.length && !isPassedOn(fa.opid)

interface Draft extends Pick<Editor, 'generated' | 'sources' | 'made'> {
  uid: string
  at: number
  record: Doc
  /** Of a stored record, how it was before its user changed it. */
  before?: Doc
  /** See the page's data. */
  memory: Doc
}

const DRAFTS = 'draft '
/** A form is the same whichever page leads to it, and back from it: a new record's is that of its company. */
function keyOf({ fa, $page: { route, options } }: Editor) {
  const { id: _id, guId: _guId, back: _back, ...own } = options
  return DRAFTS + writeAddress({ route, options: { ...own, gid: fa.gid ?? '' } })
}

/** What was begun on a Friday is still there after the holidays. */
const KEPT = 7 * DAY
const isFresh = ({ at }: Draft) => now() - at <= KEPT

export const isUnsaved = (editor: Editor) =>
  editor.ready && !editor.locked && isTyped(editor, editor.myCol, editor.untouched)

export function keepDraft(editor: Editor) {
  forgetOld()
  const { fa, myCol: record, generated, sources, made, untouched: before } = editor
  // a form may also be locked because a weak line did not say what its user may do: his draft waits for the next one
  if (!editor.ready || editor.locked) return
  if (isPassedOn(fa.opid) || !(openSave(record) || isUnsaved(editor))) return forgetDraft(editor)
  const draft = { uid: editor.writer, at: now(), record, generated, sources, made, memory: fa.memory }
  put(editor, record._id ? { ...draft, before } : draft)
}

/** A form that is not opened again would keep its draft for ever. */
function forgetOld() {
  for (const key of keysUnder(DRAFTS))
    if (!Object.values(getStorage<Record<string, Draft>>(key)!).some(isFresh)) removeStorage(key)
}

/** What is on the form is safe, or given up. */
export function settled(editor: Editor) {
  // what its user has sent he has not given up: its draft tells later what became of it, and brings back what got lost
  if (openSave(editor.myCol)) return
  editor.untouched = deepCopy(editor.myCol)
  forgetDraft(editor)
}

/** One that has not come to its form yet stays. */
const forgetDraft = (editor: Editor) => void (editor.ready && put(editor))

/** Several windows may have a new record of the same kind open: each keeps its own. */
function put(editor: Editor, draft?: Draft) {
  const others = draftsOf(editor).filter(([key]) => key !== editor.formKey)
  const drafts = draft ? [...others, [editor.formKey, draft]] : others
  if (drafts.length) setStorage(keyOf(editor), Object.fromEntries(drafts))
  else removeStorage(keyOf(editor))
}

/** Everybody's who signs in on this phone, with the keys of their forms. */
const draftsOf = (editor: Editor): [string, Draft][] =>
  Object.entries(getStorage<Record<string, Draft>>(keyOf(editor)) ?? {}).filter(([, draft]) => isFresh(draft))

/** The user's last one that no other form has, in this window or another. */
async function freeDraft(editor: Editor): Promise<Draft | undefined> {
  const own = draftsOf(editor).filter(([, { uid }]) => uid === da.uid)
  for (const [key, draft] of own.sort(([, one], [, other]) => other.at - one.at))
    if (await take(key, editor.$life)) {
      editor.formKey = key
      return draft
    }
  return undefined
}

/**
 * Puts it back onto a form that was opened as that one was. Answers whether there is a "new" record to go on with, or
 * another page comes in place of this one. Rejects where it may be stored, and the server cannot be asked.
 */
export async function takeDraft(editor: Editor): Promise<'new' | 'over' | undefined> {
  if (!comesBack(editor)) return undefined
  const draft = await freeDraft(editor)
  if (!draft) return undefined
  const { fa, myCol } = editor
  const { record, generated, sources, memory } = draft
  const last = openSave(record) && (await learnLast({ fa, generated }, record))
  // a form that was closed meanwhile leaves it to the next one
  if (editor.$life.ended) return 'over'
  if (last && !last.isChanged) {
    put(editor)
    await conclude(fa, record)
    editor.again()
    return 'over'
  }
  const before = last?.stored ?? draft.before
  if (before && myCol._id === record._id) return takeChanges(editor, { before, record })
  // on a form for new ones it would be taken for the next
  const isWanted = !before || (await goesOn(editor, record))
  if (isWanted === false) return void put(editor)
  if (!isWanted) {
    void editor.$page.leave()
    return 'over'
  }
  Object.assign(myCol, record)
  // what lines were made of may have changed since
  const made = draft.made && { ...draft.made, isComplete: false }
  Object.assign(editor, { generated, sources, made, ...(before && { loaded: before, untouched: deepCopy(before) }) })
  fa.memory = memory
  toast('已恢复上次没有保存的内容')
  return 'new'
}

const goesOn = ({ fa }: Editor, record: Doc) =>
  modal({
    content: `${fa.tb_options!.tbname} ${which([record], fa)}\n${SAVED_BEFORE}`,
    confirmText: '继续修改',
    cancelText: '放弃修改',
  })

/** Somebody else may have stored the record meanwhile. */
function takeChanges(editor: Editor, { before, record }: Required<Pick<Draft, 'before' | 'record'>>): undefined {
  if (editor.locked) return undefined
  const both = putBack(editor, { before, mine: record, theirs: deepCopy(editor.myCol) })
  if (both.length) void modal({ title: '提示', content: bothChanged(both), showCancel: false })
  else toast('已恢复上次没有保存的内容')
  // a stored record has its numbers and its lines
  return undefined
}
