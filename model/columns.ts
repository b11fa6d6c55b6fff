/** The words in which tables are written down: columns, the bookkeeping at their end, checks and card slots. */
import type { CardSlot, CheckCall, Column } from './table.ts'

/** A column that is shown, may be typed in, configured and printed, and starts empty; `extra` says what differs. */
export const col = (id: string, title: string, type: string, extra: Partial<Column> = {}): Column =>
  withoutMissingDefault({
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
  })

export const locked = { readOnly: true } as const
/** Neither shown nor typed in. */
export const inner = { hidden: true, readOnly: true } as const
export const noPrint = { isPrint: false } as const
/** The column has no default at all, not even an empty one. */
export const noDefault = { defaultVal: undefined } as const

type Difference = Partial<Column> | false

/**
 * The columns that close nearly every table, in their order. `differences` names, by id, what a table has otherwise;
 * false leaves a column out. A `defaultVal` of undefined means that the column has none at all.
 */
export function bookkeeping(differences: Record<string, Difference> = {}): Column[] {
  const standard = [
    col('images', '图片', 'image', noPrint),
    col('files', '文件', 'file', { ...inner, ...noPrint }),
    col('remark', '备注', 'textarea', { ...inner, ...noPrint }),
    col('register_date', '创建时间', 'calendar', { ...inner, ...noPrint }),
    col('up_time', '更新时间', 'calendar', noPrint),
    col('uid', '用户ID', 'text', { ...inner, ...noPrint }),
    col('gid', '集团ID', 'text', { ...inner, ...noPrint }),
    col('sid', '上级ID', 'text', { ...inner, ...noPrint }),
    col('lid', '推荐人ID', 'text', { ...inner, ...noPrint }),
    col('f_ids', '操作流程IDS', 'text', { ...inner, ...noPrint }),
    col('vis_d', '可见度', 'text', { ...inner, ...noPrint }),
    col('a_ids', '主动IDS', 'text', { ...inner, ...noPrint }),
    col('p_ids', '被动IDS', 'text', { ...inner, ...noPrint }),
    col('register_ip', 'IP地址', 'text', { ...inner, defaultVal: undefined }),
    col('_id', '_ID', 'text', { ...inner, isEdit: false, isPrint: false, defaultVal: undefined }),
  ]
  return standard.flatMap((one) => {
    const difference = differences[one.id]
    if (difference === false) return []
    return [withoutMissingDefault({ ...one, ...difference })]
  })
}

function withoutMissingDefault(column: Column) {
  if (column.defaultVal === undefined) delete column.defaultVal
  return column
}

const check = (name: string, param: Record<string, unknown> = {}): CheckCall => ({ name, param })

export const checks = {
  isNotEmpty: () => check('isNotEmpty'),
  isNoRepeat: () => check('isNoRepeat', { findArray: [] }),
  isLength: (minLength: number, maxLength: number) => check('isLength', { minLength, maxLength }),
  /** Any other check by its name. */
  named: check,
}

export const slot = (project: string, cnColName: string, colname: string, checked = false): CardSlot => ({
  project,
  cnColName,
  colname,
  title: '显示列标',
  checked,
})

/** The spreadsheet settings that every table has alike. */
export const sheet = () => ({ data: [], minDimensions: ['', 10] as [string, number], allowToolbar: true })
