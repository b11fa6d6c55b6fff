/** What happens when a form is saved, from the tap to the next page. */
import { ownerOf } from '#app/common/data/owner.ts'
import { numberingOf } from '#model/numbers.ts'
import { correctedBy, CORRECTS_KEY, NOT_STORED, RECORD_KEY } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { dropSamples } from '#app/common/record/samples.ts'
import { learnLast, openSave, setSave } from '#app/common/record/setSave.ts'
import { whyLocked } from '#app/common/record/used.ts'
import { MAYBE_STORED, SAVED_BEFORE } from '#app/common/request/failure.ts'
import { emit } from '#app/kit/bus.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import { navigateBack } from '#app/kit/pages.ts'
import { hideKeyboard } from '#app/kit/phone.ts'
import { columnsOf, idsOf, nameOf } from '#app/common/record/columns.ts'
import { saveAlone } from './alone.ts'
import { settle } from './checks.ts'
import { conclude } from './conclude.ts'
import { comesBack, isPassedOn, keepDraft, settled } from './draft.ts'
import type { Editor } from './editor.ts'
import { leadToPartner } from './missing.ts'
import { reload } from './reload.ts'

const A_MOMENT = 2000

/**
 * The one road of what is on a form into the books: learn what became of the last save, store what is not in them yet, and
 * follow up on it. Resolves the saved record, or nothing: the form stays as it is until the record is known to be stored.
 */
export async function saveRecord(
  editor: Editor,
  back: unknown,
  record: Doc,
  isChecked = false,
): Promise<Doc | undefined> {
  if (editor.phase !== 'typing') return undefined
  if (editor.locked) return void toast(whyLocked(record))
  // what is typed from now on would not be stored
  hideKeyboard()
  editor.isChecked = isChecked
  return whileSaving(editor, async (cover) => {
    let isStored = await learn(editor, record).catch(tellOpen)
    if (!isStored) {
      // a closed form has left a draft, by which its user hears of it when he opens the next one
      if (editor.$life.ended && comesBack(editor)) return undefined
      if (!(await settle(editor, isChecked))) return undefined
      cover()
      isStored = await store(editor, record)
    }
    return isStored ? follow(editor, record, back) : undefined
  })
}

const tellOpen = () => {
  toast(MAYBE_STORED)
  throw false
}

/**
 * A save without an answer ends as any other once the server can be asked: nothing is sent, the rest is the same road.
 * Resolves when its user may go on.
 */
export async function endLast(editor: Editor, isLeaving = true) {
  if (editor.phase !== 'typing' || editor.asking || !openSave(editor.myCol)) return
  if (isLeaving) editor.isChecked = false
  // where the server cannot be asked, the form goes on saying that this is open
  const ended = end(editor, isLeaving).catch(() => {})
  if (!isLeaving) return
  let goOn = () => {}
  const gone = new Promise<void>((resolve) => (goOn = resolve))
  await waitFor(Promise.race([ended, gone]), '正在更新...', goOn)
}

async function end(editor: Editor, isLeaving: boolean) {
  const { myCol: record, fa, $life, $page } = editor
  const isAwaited = !isLeaving && isPassedOn(fa.opid)
  const isStored = await learn(editor, record)
  // a save that was tapped meanwhile has waited for the same answer, and goes on with it
  if (editor.phase !== 'typing') return
  if (!isStored) return toast(correctedBy(record).length ? SAVED_BEFORE : NOT_STORED)
  // a form stays open for what its user picks for it on another page, and for the word that he is writing
  const staysOpen = !$page.isFront() || (!isLeaving && editor.inHand())
  if (!$life.ended && staysOpen) return conclude(fa, record)
  const saved = await whileSaving(editor, () => follow(editor, record, isAwaited))
  if (saved && isAwaited) await handOver(editor, record)
}

/** The form that waits for the record lies behind the list from which it could have been picked. */
export const handOver = ({ $page }: Editor, record: Doc) =>
  $page.leave(() => {
    emit('selectData', record)
    return navigateBack(2)
  })

const offerSave = (fa: PageData, offered: boolean) => {
  if (fa.tool.save) fa.tool.save.check = offered
}

/** Shows that the record is on its way, for as long as its user waits; `cover` does so again where a message has come. */
async function whileSaving(editor: Editor, work: (cover: () => void) => Promise<Doc | undefined>) {
  const { fa, $life } = editor
  // a user who has closed the form waits for nothing here
  editor.phase = $life.ended ? 'left' : 'saving'
  offerSave(fa, false)
  // a failed call has told the user, and rejects with false
  const done = (cover = () => {}) => work(cover).catch((reason) => void (reason && console.error(reason)))
  const saved = await ($life.ended ? done() : waitFor(done, '正在更新...', () => (editor.phase = 'left')))
  if (!saved) {
    offerSave(fa, true)
    da.byValue = ''
  }
  da.myif = 1
  editor.phase = 'typing'
  return saved
}

/** The first step: resolves whether the record is stored as it stands on the form. */
async function learn(editor: Editor, record: Doc): Promise<boolean> {
  editor.asking ??= learnLast(editor, record).finally(() => (editor.asking = undefined))
  const last = await editor.asking
  if (!last) return false
  // numbers that the form has made go on following what they are made of: their user has not read them yet
  const numbers = Object.fromEntries(Object.keys(editor.generated).map((id) => [id, '']))
  editor.loaded = { ...last.stored, ...numbers }
  editor.untouched = last.stored
  return !last.isChanged
}

/** The second one: resolves whether the record is stored. Where it is not, its user has been told. */
async function store(editor: Editor, record: Doc): Promise<boolean> {
  const { fa, generated } = editor
  da.myif = 0
  if (!record._id) dropSamples(record, fa.memory.samples)
  // who has written it; elsewhere the field is what the record itself is called
  if (nameOf(fa) !== 'nickname') record.nickname ||= da.userInfo.nickname
  // a number that the form could not make, without the network perhaps, is made where the record is stored
  for (const column of columnsOf(fa))
    if (numberingOf(column) && !record[column.id]) generated[column.id] = record[column.id]
  // lines that are made from now on come too late
  if (editor.made) editor.made.turn++
  // a stored voucher is saved with its lines, also one without any
  if (record._id && fa.detail?.headArr) record.detail ||= []
  const hasLines = Array.isArray(record.detail)
  const overtaken = (_id: string) => reload(editor, _id)
  const answer = hasLines ? setSave(fa, record, 'edit', generated, overtaken) : saveAlone(editor, record)
  // by now the record holds its save: a phone that ends the app before the answer comes does not forget it
  keepDraft(editor)
  const isStored = Boolean(await answer)
  if (hasLines && !isStored) leadToPartner(editor, record)
  return isStored
}

/** The third one: what a stored record brings with it, and where its user goes from there. */
async function follow(editor: Editor, record: Doc, back: unknown) {
  const { fa } = editor
  delete record[RECORD_KEY]
  delete record[CORRECTS_KEY]
  editor.loaded = deepCopy(record)
  settled(editor)
  editor.matchObj = { ...ownerOf(fa), _id: record._id }
  if (!(await conclude(fa, record))) return undefined
  const prints = editor.isChecked && Array.isArray(record.detail)
  if (back) offerSave(fa, true)
  // until a printer is offered, or the page closes, another tap means the same save
  if (prints) later(A_MOMENT, () => offerSave(fa, true))
  if (prints) editor.tellPage(-1, 'navbar', { tbd: 'getPrinting' }, 'mainClick')
  else if (!back) editor.tellPage(-1, 'listEvent', record, idsOf(fa)[0])
  // a user who has gone on may look at the list by now
  if (editor.phase === 'left') emit('listEvent', record)
  return record
}
