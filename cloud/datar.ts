/** A datar is a request to the data function (`functions/ZSGC.ts`), which relies on the shape and size checked here. */
import type { Datar, Lookup } from '#model/request.ts'
import { Refusal } from './store/index.ts'

const isObject = (value: unknown) => typeof value === 'object' && value !== null && !Array.isArray(value)
const areObjects = (value: unknown) => Array.isArray(value) && value.every(isObject)
const isText = (value: unknown) => typeof value === 'string'

const shapes: Record<string, (value: unknown) => boolean> = {
  matchObj: isObject,
  projectObj: isObject,
  pushObj: isObject,
  lookupObj: isObject,
  lookArr: areObjects,
  proArr: Array.isArray,
  groupColName: isText,
  sortText: isText,
}

/** Some pages write the name of a table with a space at its end. */
const trimmed = (join: Lookup): Lookup => (typeof join.from === 'string' ? { ...join, from: join.from.trim() } : join)

export function datarOf({ tbname, ...body }: Record<string, any>): Datar {
  if (typeof tbname !== 'string' || !tbname.trim()) throw new Refusal('缺少表名', 400)
  const filled = Object.entries(body).filter(([key, value]) => value || !shapes[key])
  const faulty = filled.find(([key, value]) => shapes[key]?.(value) === false)
  if (faulty) throw new Refusal(`请求有误：${faulty[0]}`, 400)
  const datar = { matchObj: {}, ...Object.fromEntries(filled), tbname: tbname.trim() } as Datar
  refuseLong(datar)
  const { lookupObj, lookArr } = datar
  return {
    ...datar,
    ...(lookupObj && { lookupObj: trimmed(lookupObj as Lookup) }),
    ...(lookArr && { lookArr: lookArr.map(trimmed) }),
  }
}

/**
 * Refuses a change or deletion whose filter looks into another table. The user's rights on that table are not checked
 * here, and the number of changed records would tell him what it holds.
 */
export function refuseConditionsOnOtherTables({ matchObj }: Datar) {
  if (JSON.stringify(matchObj).includes('"$refersTo"')) throw new Refusal('未知的查询条件 $refersTo', 400)
}

/** A filter may list thousands of ids. Projections, joins and sums are worked out for each record, and must be short. */
function refuseLong({ matchObj, contentObj: _content, ...rest }: Datar) {
  const isLong = JSON.stringify(matchObj).length > 300_000 || JSON.stringify(rest).length > 50_000
  if (isLong) throw new Refusal('请求过长', 413)
  // the database plans each condition before it searches, which takes long for thousands
  if (countConditions(matchObj) > MOST_CONDITIONS || countExpressions(rest) > MOST_CONDITIONS)
    throw new Refusal('查询条件过多', 400)
}

const MOST_CONDITIONS = 600

const countExpressions = (rest: object) => JSON.stringify(rest).split('"$').length

const countConditions = (value: unknown): number =>
  typeof value === 'object' && value !== null
    ? Object.values(value).reduce<number>(
        (sum, one) => sum + countConditions(one),
        Array.isArray(value) ? 0 : Object.keys(value).length,
      )
    : 0
