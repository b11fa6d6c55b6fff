/** Every check that a column can name. Only the app runs them. */
import { designer } from './designer.ts'
import { formats } from './formats.ts'
import { generators } from './generators.ts'
import { limits } from './limits.ts'
import type { Check, CheckParameters } from './record.ts'
import { texts } from './texts.ts'

export const checkLibrary = { ...designer, ...formats, ...limits, ...texts, ...generators }

export type CheckName = keyof typeof checkLibrary

/** Names come from stored settings, which could also say "constructor". */
export const checkNamed = (name: string): Check | undefined =>
  Object.hasOwn(checkLibrary, name) ? checkLibrary[name as CheckName] : undefined

export interface CatalogueEntry {
  name: string
  cnName: string
  remark: string
  paramCnName?: Record<string, string>
  param: (keyof CheckParameters)[]
  formatStr: string
}

/** The app fills in these parameters when it runs a check; the others are typed into the column's settings. */
const FILLED_BY_APP = ['fa', 'myCol', 'tableArray', 'ind', 'str', 'zuvEvt']

/** Tells the app which parameters each check gets. Once the server has sent its own list, the app uses that one. */
export const checkCatalogue: CatalogueEntry[] = Object.entries<Check>(checkLibrary).map(
  ([name, { cnName, remark, paramCnName, param }]) => ({
    name,
    cnName,
    remark,
    ...(paramCnName && { paramCnName: paramCnName as Record<string, string> }),
    param: [...param],
    formatStr: template(name, param),
  }),
)

function template(name: string, param: string[]) {
  const typed = param.filter((one) => !FILLED_BY_APP.includes(one)).map((one) => `${one}:'替换值'`)
  return `{name:'${name}',param:{${typed.join(',')}}}`
}
