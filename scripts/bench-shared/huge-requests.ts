/** For `bench/huge-requests.ts`: requests as large as the server takes, and the records that make them slow. */
import { MB } from '#model/files.ts'
import type { Doc } from '#model/request.ts'
import { insert, type Database } from '#cloud/store/index.ts'
import { lastMonth } from '../demo/time.ts'

export interface Request {
  /** The function of the back end. */
  name: string
  /** Its payload as text. A `§` in it becomes a new number each time that the request is sent. */
  body: string
}

/** A value of this length nearly fills a request: the server takes 8 MB. */
const ROOM = 7.9 * MB

const many = <T>(count: number, make: (at: number) => T) => Array.from({ length: count }, (_, at) => make(at))
const listOf = (one: string, room = ROOM) => `[${Array(Math.floor(room / (one.length + 1))).fill(one)}]`
const objectOf = (fields: number, value = '1') => `{${many(fields, (at) => `"k${at}":${value}`)}}`

export const hugeValues: Record<string, string> = {
  'a text of digits': `"${'1'.repeat(ROOM)}x"`,
  'a text of blanks': `"${' '.repeat(ROOM)}x"`,
  'a number of digits': '1'.repeat(ROOM),
  'numbers without end': listOf('1e999'),
  'deep lists': '['.repeat(ROOM / 2) + ']'.repeat(ROOM / 2),
  'lists of lists': listOf(`${'['.repeat(90)}${']'.repeat(90)}`),
  '700,000 fields': objectOf(700_000),
  'records of 5,000 fields': listOf(objectOf(4999, '""')),
  'empty records': listOf('{}', 2_900_000),
  'phone numbers': listOf('"13000000077"'),
}

const MANY = 5000
const LONG_BRAND = '长'.repeat(20_000)
const run = { salaryDate: lastMonth().start, names: '工资' }

/** Stores thousands of records that the server has to search when a user saves. */
export async function fillBooks(db: Database, gid: string) {
  const books: Record<string, (at: number) => Doc> = {
    T_Product: (at) => ({
      _id: `${gid} goods ${at}`,
      name: `商品 ${at}`,
      ...(at === 1 && { unit: '个', brand: LONG_BRAND }),
    }),
    T_wageDetail: () => ({ sid: `${gid} scheme` }),
    T_salary: () => run,
  }
  await insert(db, 'T_wage', [{ _id: `${gid} scheme`, gid, name: '方案' }])
  for (const [tbname, make] of Object.entries(books))
    await insert(
      db,
      tbname,
      many(MANY, (at) => ({ gid, ...make(at) })),
    )
}

export function hugeRequests(gid: string): Record<string, Request> {
  const ask = (datar: Doc): Request => ({ name: 'ZSGC', body: JSON.stringify(datar) })
  const add = (tbname: string, contentObj: Doc) => ask({ tbname, M_action: 'TianJia', contentObj })
  const save = (tbname: string, record: Doc, rest: Doc = {}): Request => ({
    name: 'setSave',
    // each save needs a new key: with the same one the server would only repeat its first answer
    body: JSON.stringify({ tbname, gid, saveKey: `${tbname} §`, record, ...rest }),
  })
  const line = (amount: string) =>
    `{"tbname":"T_outDetail","M_action":"TianJia","contentObj":{"gid":"${gid}","amount":${amount}}}`
  const keys = many(400_000, (at) => `key ${at}`)
  const goods = { _id: `${gid} goods 1`, gid }
  const link = { gid, tbname: 'T_outProduct', dataIds: ['x'] }
  const delivered = (at: number, unit = '个') => ({ productId: `${gid} goods ${at}`, quantity: 1, unit, unitPrice: 1 })
  const ofOneArticle = (unit: string, rest?: Doc) =>
    save('T_outProduct', { supplier_fid: 'one', detail: many(MANY, () => delivered(1, unit)) }, rest)
  const help = Object.fromEntries(keys.slice(0, 4900).map((key) => [key, [{ text: 'x' }]]))
  return {
    ...Object.fromEntries(
      Object.entries(hugeValues).map(([what, value]) => [`an amount: ${what}`, { name: 'ZSGC', body: line(value) }]),
    ),
    'a change that corrects 100,000 saves': ask({
      tbname: 'T_Product',
      M_action: 'XiuGai',
      matchObj: goods,
      contentObj: { remark: 'x', form_corrects: keys.slice(0, 100_000) },
    }),
    'a scheme that loses 100,000 lines': save('T_wage', {
      _id: `${gid} scheme`,
      name: '方案',
      removed_lines: keys.slice(0, 100_000),
    }),
    'a pay run with 400,000 questions answered': save('T_salary', { ...run, structure_fid: 'all' }, { agreed: keys }),
    'a delivery of 5,000 goods': save('T_outProduct', {
      supplier_fid: 'one',
      detail: many(MANY, (at) => delivered(at)),
    }),
    'a delivery of one article 5,000 times': ofOneArticle('个'),
    'one article 5,000 times, 400,000 answers': ofOneArticle('只', { agreed: keys }),
    'a link to 400,000 sums': add('T_share', { ...link, rows: keys }),
    'a link to 100,000 records': add('T_share', { ...link, dataIds: keys.slice(0, 100_000) }),
    'a position with 4,000 shifts': add('T_position', { gid, attendance_fids: keys.slice(0, 4000) }),
    '20,000 customers': add(
      'T_groupBook',
      many(20_000, (at) => ({ gid, supplier: `客户 ${at}` })),
    ),
    '20,000 goods': add(
      'T_Product',
      many(20_000, (at) => ({ gid, name: `新品 ${at}`, remark: '备注'.repeat(40) })),
    ),
    '20,000 punches': add(
      'T_attData',
      many(20_000, (at) => ({ gid, jobNum: at % 99, attTime: run.salaryDate + at })),
    ),
    'a help page of 4,900 kinds': ask({
      tbname: 'T_helpInfo',
      M_action: 'XiuGai',
      contentObj: { tbname: 'T_staff', changes: help },
    }),
    'a filter of 20,000 texts': ask({
      tbname: 'T_outProduct',
      M_action: 'ChaXun',
      matchObj: { gid, supplier: { $in: keys.slice(0, 20_000) } },
    }),
    'the records that use 5,000 goods': {
      name: 'getUses',
      body: JSON.stringify({ tbname: 'T_Product', matchObj: { gid } }),
    },
  }
}
