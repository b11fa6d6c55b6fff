/** Saves what has changed, row by row. A refused row keeps what was typed, with the reason. */
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { radioDefault } from '#app/common/page/columns.ts'
import { stored } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { isOn } from '#app/fields/onOff.ts'
import { CloudError } from '#app/kit/cloud.ts'
import { hideLoading, loading, modal, toast } from '#app/kit/dialogs.ts'
import { isEmpty } from '#app/fields/words.ts'
import { valueCheck } from './checks.ts'
import { changesOf, isChanged, learn, recordOf, refusals } from './sheet.ts'
import type { Sheet } from './sheet.ts'
import { showNumbers, store } from './storing.ts'

const NO_RIGHT = '权限不足'

export async function UpdateAll(sheet: Sheet) {
  const { data } = sheet.grid!.options
  const refused: [row: Cells, reason: string][] = []
  const changed = data.filter(isChanged)
  const fresh = changed.filter((row) => !stored.has(row))
  let goesOn = true
  for (const row of changed) {
    loading(`${sheet.grid!.yOf(row)}/${data.length - 1}条`)
    const reason = await save(sheet, row)
    goesOn = reason !== false
    if (!goesOn) break
    if (reason) refused.push([row, reason])
  }
  mark(sheet, changed, refused)
  // the records are stored, whether or not their numbers can be shown yet
  await showNumbers(
    sheet,
    fresh.filter((row) => stored.has(row)),
  ).catch(() => {})
  if (goesOn) hideLoading()
  if (refused.some(([, reason]) => reason !== NO_RIGHT))
    await modal({ title: '以下记录未更新', content: sheet.errmsgTest, showCancel: false })
  else if (refused.length) toast(NO_RIGHT)
  else if (goesOn) {
    sheet.saveDate = now()
    toast('操作已完成！')
  }
}

function mark(sheet: Sheet, tried: Cells[], refused: [Cells, string][]) {
  for (const row of tried) refusals.delete(row)
  for (const [row, reason] of refused) refusals.set(row, reason)
  sheet.errmsgTest = refused.map(([row, reason]) => `第${sheet.grid!.yOf(row) + 1}行:${reason}\n`).join('')
  sheet.grid!.refresh(tried)
}

/**
 * Resolves why the row was refused, an empty text when it is stored, and false when there is no going on, of which the
 * user has been told.
 */
async function save(sheet: Sheet, row: Cells): Promise<string | false> {
  const { fa, grid } = sheet
  const { columns, data } = grid!.options
  if (!fa.permission[stored.has(row) ? 'edit' : 'add']) return NO_RIGHT
  if (isEmpty(row[0])) return `${columns[0]!.title}不能为空`
  try {
    const whole = { x1: 0, y1: grid!.yOf(row), x2: columns.length - 1, y2: data.length - 1 }
    const { result, msg } = await valueCheck(sheet, whole)
    if (!result) return msg

    const content = changesOf(sheet, row)
    const _id = await store(sheet, row)
    if (!_id) return _id === '' && '记录已不存在'
    await beOnlyDefault(sheet, row, content)
    return ''
  } catch (error) {
    if (error instanceof CloudError && error.status) return error.message
    toast(error instanceof CloudError ? error.message : '保存失败，请重试！')
    return false
  }
}

/** A record that was marked as the default takes the mark from the others, in the sheet as well. */
async function beOnlyDefault(sheet: Sheet, row: Cells, changed: Doc) {
  const { columns, data } = sheet.grid!.options
  const marks = columns.filter(({ id, type }) => type === 'radio' && isOn(changed[id]))
  if (!marks.length) return
  await radioDefault(sheet.fa, recordOf(sheet, row))
  for (const { id } of marks) {
    const x = columns.findIndex((column) => column.id === id)
    for (const other of data.filter((one) => one !== row && isOn(one[x]))) learn(sheet, other, { [id]: 0 })
  }
}
