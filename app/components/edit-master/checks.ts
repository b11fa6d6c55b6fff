/** Runs the checks that columns name: on what was typed, or to fill fields. */
import { watch } from 'vue'
import { checkNamed } from '#model/check/index.ts'
import type { Vocabulary } from '#model/check/record.ts'
import { DAY, now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { callByName, takesPart } from '#app/common/check/byName.ts'
import type { Pass } from '#app/common/check/byName.ts'
import { da } from '#app/common/data/da.ts'
import { modal } from '#app/kit/dialogs.ts'
import { columnsOf, idsOf, titlesOf } from './editor.ts'
import type { Editor } from './editor.ts'

const MONTH = 30 * DAY

/** What a check gets for the parameters that its column leaves out. */
function defaults({ fa, myCol }: Editor, ind: number): Partial<Vocabulary> {
  const id = idsOf(fa)[ind]!
  const [before, after] = [now() - MONTH, now() + MONTH]
  return {
    str: myCol[id],
    fa,
    myCol,
    ind,
    funStr: '5*6',
    minNum: 0,
    maxNum: 100_000_000,
    minLength: 0,
    maxLength: 20,
    minDate: before,
    maxDate: after,
    startTime: myCol.startDate || before,
    endTime: myCol.endDate || after,
    codeCnName: '',
    len: 4,
    forStr: 'YYYY-MM-DD hh:mm:ss',
    findArray: [],
    tableArray: [],
    zuvEvt: {
      datar: {
        tbname: fa.tbname,
        matchObj: { [id]: '', [fa.mainID]: da[fa.mainID] },
        projectObj: { _id: 1 },
        M_action: 'ChaXun',
      },
      isLoad: 'loading',
      list: [],
    },
  }
}

/** One column after the other, so that what a later one needs of an earlier one is there. */
export async function runChecks(editor: Editor, from: number, to: number, pass: Pass) {
  const columns = columnsOf(editor.fa)
  for (let ind = Math.max(from, 0); ind <= Math.min(to, columns.length - 1); ind++) {
    const given = defaults(editor, ind)
    for (const call of columns[ind]!.funs ?? []) {
      const { id } = columns[ind]!
      if (!takesPart(call.name, pass, pass === 'check' ? given.str : editor.myCol[id])) continue
      // who has emptied a number to give one of his own is about to type it
      if (pass === 'fill' && id === editor.inHand()) continue
      const record = editor.myCol
      const before = record[id]
      const answer = await callByName(call, given)
      if (!answer) continue
      // a record that has no name yet lacks what numbers are made of: no mistake of the user's
      if (!answer.result && (pass === 'check' || record[columns[0]!.id]))
        editor.errors.push(`${titlesOf(editor.fa)[ind]} ${answer.msg}`)
      // what the user has typed while the answer was on its way stays
      if (record[id] !== before) continue
      if (pass === 'fill') fill(editor, record, id, call.name, answer)
      else if (!answer.result) refuse(editor, record, id)
    }
  }
}

function fill(editor: Editor, record: Doc, id: string, name: string, answer: { result: boolean; data?: unknown }) {
  if (!answer.result) return
  record[id] = answer.data
  if (checkNamed(name)?.fills === 'once') editor.generated[id] = answer.data
}

function refuse(editor: Editor, record: Doc, id: string) {
  record[id] = 0
  editor.refused++
}

let asking = false

/** Shows all that was found wrong and not read yet, in one message, once the user is back at this form. */
export function tellErrors(editor: Editor) {
  const { errors, $life, $page } = editor
  if (!errors.length || asking) return
  if (!$page.isFront()) return whenFront(editor, () => tellErrors(editor))
  $life.later(10, async () => {
    if (asking || !errors.length) return
    asking = true
    await modal({ title: '数值错误', content: errors.splice(0).join('\n'), showCancel: false })
    asking = false
    tellErrors(editor)
  })
}

function whenFront({ $life, $page }: Editor, work: () => void) {
  const stop = watch($page.isFront, (isFront) => {
    if (!isFront) return
    stop()
    work()
  })
  $life.onEnd(stop)
}
