/** Runs the commands of the buttons in the bar above a form. To print or share, the form hands the bar the record. */
import { writeAddress } from '#app/kit/address.ts'
import { emit } from '#app/kit/bus.ts'
import { toast } from '#app/kit/dialogs.ts'
import { navigateBack, pageStack } from '#app/kit/pages.ts'
import { isNumeric, toNumber } from '#model/amount.ts'
import { isBlank } from '#model/check/record.ts'
import { areGoods, GIFT, isRecord, worthOf } from '#model/posting.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { setExcelOut } from '#app/common/paper/export.ts'
import { draftPrint, print9 } from '#app/common/paper/print.ts'
import { endShareVisit } from '#app/common/session/share.ts'
import { columnsOf, idsOf } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'
import { modeOf } from './modes.ts'
import { tellMissing } from './missing.ts'
import { endDraft } from './draft.ts'
import { passToWaitingForm, saveRecord } from './save.ts'
import { finishAndCheck } from './checks.ts'

interface Commands {
  save: () => unknown
  showDrawer: () => void
  help: (url: string) => void
}

type Command = (editor: Editor, fa: PageData, page: Commands) => unknown

export const commands: Record<string, Command> = {
  save: (_editor, _fa, { save }) => save(),

  async excelout({ myCol, tellPage }, fa) {
    const rows = await setExcelOut([myCol], fa)
    if (rows) tellPage(-1, 'ecxelout', rows, fa.config.title)
  },

  async TBprint({ myCol, tellPage }, fa) {
    const job = await printers[fa.printType]?.(myCol, fa, columnsOf(fa)[0]?.selTbname)
    if (job) tellPage(-1, 'navbar', job, 'TBprint1')
  },

  share({ myCol, tellPage }, fa) {
    if (myCol._id) tellPage(-1, 'navbar', { tbd: myCol, fa }, 'share1')
    else toast('没有数据')
  },

  'back.png': ({ myCol }) => emit('listEvent', myCol),

  'index.png': () => endShareVisit(),

  'affirm.png': (editor, fa) =>
    modeOf(fa.opid).passesTo === 'picker' ? passNewRecord(editor) : passLine(editor, 'affirm.png'),

  showHelp(_editor, fa, { help }) {
    const kind = da.routes.at(-1)?.split('/').at(-1) ?? ''
    const options = { type: kind, tbname: fa.tbname, cnTbname: fa.tb_options!.tbname }
    help(writeAddress({ route: 'pages/helphInfo/helphInfo', options }))
  },

  'gear-filled': (_editor, _fa, { showDrawer }) => showDrawer(),

  /** A long press on the right end of the bar shows or hides the button that opens the drawer. */
  transform({ tellPage }, fa) {
    fa.config.rightIcon = fa.config.rightIcon === 'gear-filled' ? 'search' : 'gear-filled'
    tellPage(-1, 'navbar', '', 'activate')
  },
}

const printers: Record<string, typeof print9> = { print9, draftPrint }

/** The user has confirmed a line, such as an article of a delivery. The line goes to the form of the delivery. */
export async function passLine(editor: Editor, command: string) {
  if (command === 'back.png') return emit('addDetail', '')
  await handBack(editor, 'addDetail', Number(da.back) || 1, () => {
    const { unitPrice, amount, productId } = editor.myCol
    const hasPrice = ['quantity', 'unitPrice', 'amount'].every((id) => idsOf(editor.fa).includes(id))
    if (!hasPrice) return false
    // a line that settles a debt needs an amount; a line with goods or a person does not
    const settlesNothing = isRecord(productId) && worthOf(productId) !== undefined && !toNumber(amount)
    const wrongField = !(toNumber(unitPrice) > 0) ? 'unitPrice' : settlesNothing && 'amount'
    if (!wrongField) return false
    const isGift = isNumeric(unitPrice) && toNumber(unitPrice) === 0 && areGoods(columnsOf(editor.fa))
    toast(isGift ? `数值有误。${GIFT}` : '数值有误')
    editor.leadToField(wrongField)
    return true
  })
}

/** Hands a new record to the form that waits for one: the user has entered it instead of picking one. */
export async function passNewRecord(editor: Editor) {
  const { myCol, fa } = editor
  const isForField = pageStack().at(-2)?.options.SelId
  if (!isForField) return handBack(editor, 'selectData', 2, () => isBlank(myCol.name) && tellMissing(editor, 'name'))
  if (!myCol[idsOf(fa)[0]!]) return tellMissing(editor)
  // A field stores only the record's id, so the record is saved now. New goods for a line are saved with that line.
  const stored = await saveRecord(editor, 'stay', myCol)
  if (stored) await passToWaitingForm(editor, stored)
}

/** Hands the record to an earlier page. A second tap does nothing. `refuses` tells the user if a value is wrong. */
async function handBack(editor: Editor, event: string, pages: number, refuses: () => boolean) {
  if (editor.phase !== 'typing') return
  editor.phase = 'saving'
  try {
    if (!(await finishAndCheck(editor))) return
    await editor.$page.leave(() => {
      if (refuses()) return
      editor.fa.sign = ''
      emit(event, editor.myCol)
      endDraft(editor)
      return navigateBack(pages)
    })
  } finally {
    editor.phase = 'typing'
  }
}
