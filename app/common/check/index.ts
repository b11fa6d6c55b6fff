/** `check`: the checks as functions for pages and components. `byName.ts` runs those that a column names. */
import { checkCatalogue, checkLibrary, type CatalogueEntry, type CheckName } from '#model/check/index.ts'
import type { Check, Surroundings, CheckParameters } from '#model/check/record.ts'
import { failed, passed, type CheckResult } from '#model/check/result.ts'
import { now } from '#model/clock.ts'
import type { Datar, ZsgcData, ZsgcResult } from '#model/request.ts'
import { call } from '#app/kit/cloud.ts'
import { modal } from '#app/kit/dialogs.ts'
import { deepCopy } from '../data/copy.ts'
import { da } from '../data/da.ts'
import { zuvData } from '#app/common/request/request.ts'
import { account } from './account.ts'

const askQuietly = (datar: Datar) => call<ZsgcResult>('ZSGC', datar)

/** The app's functions that the checks call. The checks stand in `model/`, which imports nothing from the app. */
export const surroundings: Surroundings = {
  da,
  zuvData,
  askQuietly,
  nextNumber: (asked) => call('nextNumber', asked),
  tell: (content) => void modal({ content, showCancel: false }),
}

type ArgumentsFor<Names> = Names extends readonly [infer First extends keyof CheckParameters, ...infer Rest]
  ? [given?: CheckParameters[First], ...rest: ArgumentsFor<Rest>]
  : []

type CheckFunctions = {
  [Name in CheckName]: (typeof checkLibrary)[Name] extends Check<infer Names, infer Answer>
    ? (...given: ArgumentsFor<Names>) => Answer
    : never
}

const inOrder =
  ({ param, run }: Check) =>
  (...given: unknown[]) =>
    run(Object.fromEntries(param.map((name: string, at: number) => [name, given[at]])), surroundings)

const members = Object.fromEntries(
  Object.entries(checkLibrary).map(([name, one]) => [name, inOrder(one)]),
) as unknown as CheckFunctions

export const check = {
  ...members,
  ...account,

  /** Makes the app use its built-in list of checks again, in place of the server's list. No page calls this. */
  async getFuns(): Promise<CatalogueEntry[]> {
    return (da.checkFuns = deepCopy(checkCatalogue))
  },

  /** Whether a query finds anything. A failure is not shown to the user. */
  async callFun(datar: Datar): Promise<CheckResult<ZsgcData | ZsgcData['data']>> {
    const { data } = await askQuietly(datar)
    return data?.affectedDocs ? passed('存在', data) : failed('不存在', data?.data)
  },

  /** An id for something that the server has not stored yet. */
  genID(length: number) {
    const digits = Math.random()
      .toFixed(17)
      .slice(3, 3 + length)
    return Number(digits + now()).toString(36)
  },
}
