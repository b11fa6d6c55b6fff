/** Stores print jobs of forms and lists for a PC of the company. Each has a title, the user's name, head and lines. */
import { now } from '#model/clock.ts'
import type { Doc, ZsgcData } from '#model/request.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { companyOf, ownerOf } from '#app/common/data/owner.ts'
import { deliveryNoteHead, recordHead } from './printHead.ts'
import {
  headingOf,
  lineColumns,
  noteColumns,
  noteRow,
  printedRow,
  recordColumns,
  recordRow,
  withoutEmptyColumns,
} from './printLines.ts'
import { zuvData } from '#app/common/request/request.ts'
import { cardRows, headlineOf } from './sums.ts'
import { signature } from './outsiders.ts'

type Table = string[][]

const MOST_COLUMNS = 9

const [PART, ROW, CELL] = ['#', '€', '￡']

/** The three signs above separate a job's parts, rows and cells. In the job's values other signs replace them. */
const replacements: Record<string, string> = { [PART]: '＃', [ROW]: '欧元', [CELL]: '£' }

const valueText = (text: string) => text.replace(/[#€￡]/g, (sign) => replacements[sign]!)
const table = (rows: Table) => rows.map((cells) => cells.map(valueText).join(CELL)).join(ROW)

/** The server's answer with the id of the stored job; false if nothing is printed. */
type JobAnswer = Promise<ZsgcData | false>

const addJob = (fa: PageData, head: Table | Promise<Table>, lines: Table): JobAnswer =>
  waitFor(storeJob(fa, head, lines))

async function storeJob(fa: PageData, head: Table | Promise<Table>, lines: Table): JobAnswer {
  const operator = (fa.mainID === 'gid' && da.staffData && da.staffData.name) || signature()
  const printContent = [valueText(headlineOf(fa)), valueText(operator), table(await head), table(lines)].join(PART)
  const forTheTerminal = { port: '', terminalIP: '', printCount: '', terminal: '', result: '' }
  const times = { register_date: now(), up_time: now() }
  // A PC of the company prints the job. So the job has the company's id, even if the record is a private one.
  const contentObj = { printContent, ...forTheTerminal, ...times, ...ownerOf(fa), gid: companyOf(fa) }
  return (await zuvData({ datar: { tbname: 'T_print', M_action: 'TianJia', contentObj } })) || false
}

/** Prints a delivery note: the customer or supplier with his address, and the goods. */
export async function draftPrint(record: Doc, fa: PageData): JobAnswer {
  const columns = noteColumns(fa.detail)
  const rows = (record.detail || []).map((line: Doc) => noteRow(line, columns))
  const titles = ['品名/描述', '规格', '比重', ...columns.map(({ title }) => title)]
  return addJob(fa, deliveryNoteHead(record, fa), [titles, ...(rows.length ? rows : [[]])])
}

/** Any record but a delivery note. `cardTbname` is the table of its customer, worker or department. */
export async function print9(record: Doc, fa: PageData, cardTbname?: string): JobAnswer {
  const columns = fa.detail?.tbname ? lineColumns(fa.detail) : recordColumns(fa)
  const dropsEmptyColumns = !fa.detail?.tbname || fa.detail.printColumns
  if (!dropsEmptyColumns && columns.length > MOST_COLUMNS) {
    toast('打印终止，打印列不能超过9列')
    return false
  }
  const rows = fa.detail?.tbname
    ? (record.detail || []).map((line: Doc) => printedRow(line, columns, fa.detail))
    : [recordRow(record, columns, fa)]
  const lines = [columns.map((column) => headingOf(column, fa.detail)), ...rows]
  return addJob(fa, recordHead(record, fa, cardTbname), dropsEmptyColumns ? withoutEmptyColumns(lines) : lines)
}

export async function printList(records: Doc[], fa: PageData): JobAnswer {
  if (records.length) return addJob(fa, [], cardRows(records, fa))
  toast('没有选中数据')
  return false
}
