/** The last figures, kept for the next start: they belong to one user in one company, and are shown only there. */
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { ACTIVE_COMPANY } from '#app/common/session/company.ts'
import { isSignInOf } from '#app/kit/cloud.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'
import type { Figures } from './reports.calc.ts'

const KEY = 'tabbar1'

export interface Screen {
  uid: string
  gid: string
  /** The company's name. */
  company: string
  figures?: Figures
  /** What waits behind the tiles, by their names. */
  counts: Record<string, number>
  predicted?: Predicted
}

/** What the user may expect for a month; null when that is nothing. */
export interface Predicted {
  salaryDate: string
  line: Doc | null
}

export const isCurrent = ({ uid, gid }: Screen) => uid === da.uid && gid === da.gid

export function keepScreen(screen: Screen) {
  if (isCurrent(screen)) setStorage(KEY, screen)
}

/** At a start nobody has been asked yet who is signed in; the phone knows it, and the company chosen last. */
export function lastScreen(): Screen | undefined {
  const screen = getStorage<Screen>(KEY)
  if (!screen?.uid || !screen.counts) return undefined
  const isTheirs = da.uid ? screen.uid === da.uid : isSignInOf(screen.uid)
  const company = da.gid || getStorage<string>(ACTIVE_COMPANY) || screen.gid
  return isTheirs && company === screen.gid ? screen : undefined
}
