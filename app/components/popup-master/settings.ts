/** Fills in the settings that a column lacks, and changes them when the user tries out another type or check. */
import type { Column } from '#model/table.ts'
import type { ValueCheck, ValueType } from '#app/words/value-types.ts'

export const UNFINISHED = '列配置尚未完善，暂不支持配置'

/** A check of a column: an empty object if the user has not ticked it. */
export interface ChosenCheck {
  CnName?: string
  fun?: string
  parameter?: string[] | string | false
}

interface ChosenType {
  name: string
  value: string
  funs: ChosenCheck[]
}

export const hiddenSettings = ['id', 'isEdit', 'source', 'dataConfig', 'items']

const emptySource = (columns: number) => ({ DataSource: '', tbName: '', goToURL: '', colName: Array(columns).fill('') })

const defaults: Record<string, () => unknown> = {
  valueType: () => [{ name: '不限', value: 'text', funs: [] }],
  dataConfig: () => ({ id: emptySource(1), source: emptySource(3) }),
  isPrint: () => true,
  hidden: () => false,
  readOnly: () => false,
  items: () => [
    { name: '否', _id: 'item1' },
    { name: '是', _id: 'item2' },
  ],
}

export const attributesOf = (column: Column) => column as unknown as Record<string, any>

export function addMissingSettings(column: Column) {
  for (const [key, make] of Object.entries(defaults))
    // an `array` column gets no `items`: without them it holds a list of texts that the user types
    if (key !== 'items' || column.type !== 'array') attributesOf(column)[key] ??= make()
}

export const chosenType = (column: Column): ChosenType => (column.valueType as ChosenType[])[0]!

export function chooseType(column: Column, { name, value }: ValueType) {
  Object.assign(chosenType(column), { name, value, funs: [] })
}

const emptyParameter = ({ parameter = false }: ValueCheck) =>
  Array.isArray(parameter) ? parameter.map(() => '') : parameter === false ? false : ''

export const checksInOrder = (chosen: ChosenCheck[], offered: ValueCheck[]): ChosenCheck[] =>
  offered.map(({ fun }) => chosen.find((check) => check?.fun === fun) ?? {})

export function tick(chosen: ChosenCheck[], offered: ValueCheck[], place: number): ChosenCheck[] {
  const checks = checksInOrder(chosen, offered)
  const { CnName, fun } = offered[place]!
  checks[place] = checks[place]!.fun ? {} : { CnName, fun, parameter: emptyParameter(offered[place]!) }
  return checks
}
