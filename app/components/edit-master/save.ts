/** What happens when a form is saved, from the tap to the next page. */
import { watch } from 'vue'
import { ownerOf } from '#app/common/data/owner.ts'
import { correctedBy, CORRECTS_KEY, NOT_STORED, RECORD_KEY } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { whyLocked } from '#app/common/record/used.ts'
import { MAYBE_STORED, SAVED_BEFORE } from '#app/common/request/failure.ts'
import { openSave } from '#app/common/request/sent.ts'
import { emit } from '#app/kit/bus.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { navigateBack } from '#app/kit/pages.ts'
import { hideKeyboard } from '#app/kit/phone.ts'
import { idsOf } from '#app/common/record/columns.ts'
import { conclude } from './conclude.ts'
import { comesBack, isPassedOn, keepDraft } from './draft.ts'
import type { Editor } from './editor.ts'
import { learnLast } from './late.ts'
import { leaver, store, type How } from './storing.ts'

const offerSave = (fa: PageData, offered: boolean) => {
  if (fa.tool.save) fa.tool.save.check = offered
}

/**
 * The one road of what is on a form into the books, and on to what follows from that. Resolves the saved record, or
 * nothing: the form stays as it is until the record is known to be stored.
 */
export async function saveRecord(
  editor: Editor,
  back: unknown,
  record: Doc,
  isChecked = false,
): Promise<Doc | undefined> {
  if (editor.saving) return undefined
  if (editor.locked) return void toast(whyLocked(record))
  // what is typed from now on would not be stored
  hideKeyboard()
  editor.isChecked = isChecked
  return underSign(editor, async (cover) => {
    const last = await catchUp(editor, record).catch(tellOpen)
    // a closed form has left a draft, by which its user hears of it when he opens the next one
    if (!last && editor.$life.ended && comesBack(editor)) return undefined
    const how = last || ((await editor.settle(isChecked)) && (cover(), await send(editor, record)))
    return how && follow(editor, record, how, back)
  })
}

const tellOpen = (reason: unknown) => {
  toast(MAYBE_STORED)
  throw reason
}

function send(editor: Editor, record: Doc) {
  da.myif = 0
  record.nickname ||= da.userInfo.nickname
  const answer = store(editor, record)
  // a phone may end the app at any moment, and must not have forgotten then that this was sent
  keepDraft(editor)
  return answer
}

/** A save whose answer is missing ends as any other once somebody can be asked. Resolves when its user may go on. */
export async function endLast(editor: Editor, isLeaving = true) {
  if (editor.saving || editor.asking || !openSave(editor.myCol)) return
  if (isLeaving) editor.isChecked = false
  // where nobody can be asked the form goes on saying so
  const ended = end(editor, isLeaving).catch(() => {})
  if (!isLeaving) return
  const left = new Promise((resolve) => watch(() => editor.left, resolve, { once: true }))
  await waitFor(Promise.race([ended, left]), '正在更新...', leaver(editor))
  // nothing is being sent: whoever stays after all may type, and save
  if (!editor.saving) editor.left = false
}

async function end(editor: Editor, isLeaving: boolean) {
  const { myCol: record, fa, $life, $page } = editor
  const isAwaited = !isLeaving && isPassedOn(fa.opid)
  const how = await catchUp(editor, record)
  // a save that was tapped meanwhile has waited for the same answer, and goes on with it
  if (editor.saving) return
  if (!how) return toast(correctedBy(record).length ? SAVED_BEFORE : NOT_STORED)
  // a form stays open for what its user picks for it on another page, and for the word that he is writing
  const goesOn = !$page.isFront() || (!isLeaving && editor.inHand())
  if (!$life.ended && goesOn) return conclude(fa, record)
  // whoever has closed it waits for nothing here
  editor.left = $life.ended
  const saved = await underSign(editor, () => follow(editor, record, how, isAwaited))
  if (saved && isAwaited) await handOver(editor, record)
}

/** The form that waits for the record lies behind the list from which it could have been picked. */
export const handOver = ({ $page }: Editor, record: Doc) =>
  $page.leave(() => {
    emit('selectData', record)
    return navigateBack(2)
  })

/** Shows that the record is on its way, for as long as its user waits. */
async function underSign(editor: Editor, work: (cover: () => void) => Promise<Doc | false | undefined>) {
  const { fa } = editor
  editor.saving = true
  offerSave(fa, false)
  // the failed call has said what went wrong
  const done = (cover = () => {}) => work(cover).catch(() => {})
  // another page may have a sign of its own
  const saved = (await (editor.left ? done() : waitFor(done, '正在更新...', leaver(editor)))) || undefined
  if (!saved) {
    offerSave(fa, true)
    da.byValue = ''
  }
  da.myif = 1
  editor.saving = editor.left = false
  return saved
}

/**
 * Resolves how the last save was stored, if its answer was missing and nothing has been typed since. However many want to
 * know, it is asked once.
 */
const catchUp = (editor: Editor, record: Doc): Promise<How | undefined> =>
  (editor.asking ??= learnHow(editor, record).finally(() => (editor.asking = undefined)))

async function learnHow(editor: Editor, record: Doc): Promise<How | undefined> {
  const last = await learnLast(editor, record)
  if (!last) return undefined
  // a number of which nobody has heard goes on following what it is made of
  const numbers = Object.fromEntries(Object.keys(editor.generated).map((id) => [id, '']))
  editor.loaded = { ...last.stored, ...numbers }
  editor.untouched = last.stored
  return last.isChanged ? undefined : last.how
}

/** What a stored record brings with it, and where its user goes from there. */
async function follow(editor: Editor, record: Doc, how: How, back: unknown) {
  const { fa } = editor
  delete record[RECORD_KEY]
  delete record[CORRECTS_KEY]
  editor.loaded = deepCopy(record)
  editor.settled()
  editor.matchObj = { ...ownerOf(fa), _id: record._id }
  if (!(await conclude(fa, record))) return undefined
  const prints = how === 'with lines' && editor.isChecked
  if (prints || back) offerSave(fa, true)
  if (prints) editor.tellPage(-1, 'navbar', { tbd: 'getPrinting' }, 'mainClick')
  else if (!back) editor.tellPage(-1, 'listEvent', record, idsOf(fa)[0])
  // whoever has gone on may look at the list by now
  if (editor.left) emit('listEvent', record)
  return record
}
