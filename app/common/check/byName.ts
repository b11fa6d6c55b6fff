/** Runs the checks that a column names in its settings, and the functions that fill its field. */
import { checkCatalogue, checkNamed } from '#model/check/index.ts'
import { idsOf } from '#model/check/record.ts'
import type { CheckParameters } from '#model/check/record.ts'
import { passed, type CheckResult } from '#model/check/result.ts'
import { DAY, now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { CheckCall } from '#model/table.ts'
import type { PageData } from '../data/com.ts'
import { da } from '../data/da.ts'
import { ownerOf } from '../data/owner.ts'
import { surroundings } from './index.ts'

export type Pass = 'check' | 'fill'

/** A form runs some functions to check what the user has typed, and others to fill fields. */
export function runsOn(name: string, pass: Pass, value: unknown) {
  const found = checkNamed(name)
  if (!found) return false
  if (pass === 'check') return isFilled(value) && found.param.includes('str')
  return found.fills === 'always' || (found.fills === 'ifEmpty' && !value)
}

const isFilled = (value: unknown) => (Array.isArray(value) ? value.length > 0 : Boolean(value))

const MONTH = 30 * DAY

/** Values for parameters that the column does not set. */
export function defaultsFor({ fa, myCol }: { fa: PageData; myCol: Doc }, place: number): Partial<CheckParameters> {
  const id = idsOf(fa)[place]!
  const [aMonthAgo, inAMonth] = [now() - MONTH, now() + MONTH]
  return {
    str: myCol[id],
    fa,
    myCol,
    ind: place,
    funStr: '5*6',
    minNum: 0,
    maxNum: 100_000_000,
    minLength: 0,
    maxLength: 20,
    minDate: aMonthAgo,
    maxDate: inAMonth,
    startTime: myCol.startDate || aMonthAgo,
    endTime: myCol.endDate || inAMonth,
    codeCnName: '',
    len: 4,
    forStr: 'YYYY-MM-DD hh:mm:ss',
    findArray: [],
    tableArray: [],
    zuvEvt: {
      datar: {
        tbname: fa.tbname,
        matchObj: { [id]: '', ...ownerOf(fa) },
        projectObj: { _id: 1 },
        M_action: 'ChaXun',
      },
      isLoad: 'loading',
      list: [],
    },
  }
}

/** If the column sets a parameter to 0 or to an empty text, the default counts. */
const parametersFor = (names: (keyof CheckParameters)[], { param }: CheckCall, defaults: Partial<CheckParameters>) =>
  Object.fromEntries(names.map((one) => [one, param?.[one] || defaults[one]])) as any

/** Returns undefined if there is no such function. A function that returns a plain value refuses nothing. */
export async function callByName(call: CheckCall, defaults: Partial<CheckParameters>) {
  // until the server's catalogue has arrived, the app uses its own
  const entry = (da.checkFuns || checkCatalogue).find(({ name }) => name === call.name)
  const found = checkNamed(call.name)
  if (!entry || !found) return undefined
  const answer: CheckResult | unknown = await found.run(parametersFor(entry.param, call, defaults), surroundings)
  return isResult(answer) ? answer : passed('')
}

/** The value from which the function makes a number: when the user changes it, the form asks for a new number. */
export function sourceOf(call: CheckCall, defaults: Partial<CheckParameters>): unknown {
  const found = checkNamed(call.name)
  return found?.remadeOnChangeOf?.(parametersFor(found.param, call, defaults))
}

const isResult = (answer: unknown): answer is CheckResult =>
  typeof answer === 'object' && answer !== null && 'result' in answer
