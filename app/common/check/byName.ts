/** How the checks that a column names are called: by their exact name, with plain values bound to parameter names. */
import { checkCatalogue, checkNamed } from '#model/check/index.ts'
import type { Vocabulary } from '#model/check/record.ts'
import { passed, type CheckResult } from '#model/check/result.ts'
import type { CheckCall } from '#model/table.ts'
import { da } from '../data/da.ts'
import { surroundings } from './index.ts'

/** "check" judges what is typed, "fill" gives values to fields. */
export type Pass = 'check' | 'fill'

/** Whether a pass runs this check on a field with this value. Only filled fields are checked. */
export function takesPart(name: string, pass: Pass, value: unknown) {
  const found = checkNamed(name)
  if (!found) return false
  if (pass === 'check') return isFilled(value) && found.param.includes('str')
  return found.fills === 'always' || (found.fills === 'once' && !value)
}

const isFilled = (value: unknown) => (Array.isArray(value) ? value.length > 0 : Boolean(value))

/** Parameters that the column leaves out, or gives as 0 or as an empty text, come from `defaults`. */
const bind = (names: (keyof Vocabulary)[], { param }: CheckCall, defaults: Partial<Vocabulary>) =>
  Object.fromEntries(names.map((one) => [one, param?.[one] || defaults[one]])) as any

/** Undefined when the catalogue does not know the name; an answer that is no result is a pass. */
export async function callByName(call: CheckCall, defaults: Partial<Vocabulary>) {
  // until the list has come from the back end, the one that came with the app holds
  const entry = (da.checkFuns || checkCatalogue).find(({ name }) => name === call.name)
  const found = checkNamed(call.name)
  if (!entry || !found) return undefined
  const answer: CheckResult | unknown = await found.run(bind(entry.param, call, defaults), surroundings)
  return isResult(answer) ? answer : passed('')
}

/** What the value that this call gives is made of; undefined when it follows from nothing on the form. */
export function sourceOf(call: CheckCall, defaults: Partial<Vocabulary>): unknown {
  const found = checkNamed(call.name)
  return found?.madeOf?.(bind(found.param, call, defaults))
}

const isResult = (answer: unknown): answer is CheckResult =>
  typeof answer === 'object' && answer !== null && 'result' in answer
