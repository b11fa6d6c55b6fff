/** The words with which each `data.ts` describes its table: columns, checks, and the places on a card. */
import type { CardSlot, CheckCall, Column, ColumnItem } from '#model/table.ts'

/** The compiler refuses a misspelt setting, even if it comes with a spread. */
type Only<Extra> = Record<Exclude<keyof Extra, keyof Column>, never>

/** `extra` tells how a column differs from the usual one. With a `defaultVal` of undefined it has no default at all. */
export function col<Extra extends object>(
  id: string,
  title: string,
  type: string,
  extra = {} as Partial<Column> & Extra & Only<Extra>,
): Column {
  const column: Column = {
    type,
    title,
    id,
    width: '100rpx',
    hidden: false,
    readOnly: false,
    isEdit: true,
    isPrint: true,
    defaultVal: '',
    ...extra,
  }
  if (column.defaultVal === undefined) delete column.defaultVal
  return column
}

export const locked = { readOnly: true } as const
export const hidden = { hidden: true } as const
export const hiddenAndLocked = { hidden: true, readOnly: true } as const
/**
 * Colleagues see such a field only if their position has a right on its table. `confidentialBut('T_salary')` also shows
 * the field to colleagues with a right on `T_salary`.
 */
export const confidential = { openedBy: [] }
export const confidentialBut = (...openedBy: string[]) => ({ openedBy })
export const phone = { inputmode: 'tel', placeholder: '电话号码' } as const
export const digits = { inputmode: 'numeric', placeholder: '数字' } as const
export const numberInText = { inputmode: 'decimal', placeholder: '数字' } as const
/** The field offers what users have typed there before. The empty texts in `source` are never offered. */
export const typedBefore = () => ({ source: ['', '', '', ''] })
export const hours = { placeholder: '如 8:30' } as const
export const birthday = { yearsBack: 30 } as const
export const noPrint = { isPrint: false } as const
export const noDefault = { defaultVal: undefined } as const
export const empty = { defaultVal: '' } as const

export const shown = { hidden: false } as const
export const editable = { hidden: false, readOnly: false } as const

const unseen = { ...hiddenAndLocked, ...noPrint }

const lastColumns = {
  images: ['图片', 'image', unseen],
  files: ['文件', 'file', unseen],
  remark: ['备注', 'textarea', unseen],
  register_date: ['创建时间', 'calendar', unseen],
  up_time: ['更新时间', 'calendar', unseen],
  uid: ['用户id', 'text', unseen],
  gid: ['集团ID', 'text', unseen],
  sid: ['上级ID', 'text', unseen],
  lid: ['推荐人ID', 'text', { ...unseen, defaultVal: ' ' }],
  f_ids: ['操作流程IDS', 'text', unseen],
  vis_d: ['可见度', 'text', unseen],
  a_ids: ['主动IDS', 'text', unseen],
  p_ids: ['被动IDS', 'text', unseen],
  register_ip: ['IP地址', 'text', { ...unseen, ...noDefault }],
  _id: ['_ID', 'text', { ...unseen, ...noDefault, isEdit: false }],
} satisfies Record<string, [title: string, type: string, extra: Partial<Column>]>

type LastColumn = keyof typeof lastColumns

/** The last columns of nearly every table, usually hidden. `differences` changes some; false leaves one out. */
export function bookkeeping(differences: Partial<Record<LastColumn, Partial<Column> | false>> = {}): Column[] {
  return (Object.keys(lastColumns) as LastColumn[]).flatMap((id) => {
    const difference = differences[id]
    if (difference === false) return []
    const [title, type, extra] = lastColumns[id]
    return [col(id, title, type, { ...extra, ...difference })]
  })
}

/** For `bookkeeping`: without remark, IP address and the columns that connect a record with others. */
export const withoutLinks = {
  remark: false,
  gid: { ...noDefault, isPrint: true },
  sid: false,
  lid: false,
  f_ids: false,
  vis_d: false,
  a_ids: false,
  p_ids: false,
  register_ip: false,
} as const

const check = (name: string, param: Record<string, unknown> = {}): CheckCall => ({ name, param })

export const checks = {
  isNotEmpty: () => check('isNotEmpty'),
  isNoRepeat: () => check('isNoRepeat', { findArray: [] }),
  isLength: (minLength: number, maxLength: number) => check('isLength', { minLength, maxLength }),
  isPhone: () => check('isphone'),
  /** These checks fill the field, with a number for example. A parameter `ind` is the column's place in its table. */
  fills: check,
}

/** A place on the card of a record, for the value of the column `colname`. Without a column it stays empty. */
export const slot = (project: string, cnColName = '', colname = ''): CardSlot => ({
  project,
  cnColName,
  colname,
  title: '显示列标',
  checked: false,
})

/** A place on the card where the label `cnColName` stands before the value. */
export const labelledSlot = (...place: Parameters<typeof slot>): CardSlot => ({ ...slot(...place), checked: true })

export const sheet = () => ({ data: [], minDimensions: ['', 10] as [string, number], allowToolbar: true })

/** The keys of `stored` are the texts that users read, and its values are what records hold. */
export const choices = (stored: Record<string, string | number>) =>
  Object.entries(stored).map(([name, _id]) => ({ name, _id }))

export const field = (cnName: string, name: string, placeholder: string, more: Partial<ColumnItem> = {}) => ({
  cnName,
  name,
  placeholder,
  ...more,
})

/** Rows for `defaultData`, which holds them column by column. */
export const rows = <const Ids extends readonly string[]>(ids: Ids, ...values: { [place in keyof Ids]: unknown }[]) =>
  Object.fromEntries(ids.map((id, place) => [id, values.map((row) => row[place])]))

export const withoutDefaults = (columns: Column[], { except = '' } = {}) =>
  columns.map(({ defaultVal, ...column }): Column => (column.id === except ? { ...column, defaultVal } : column))
