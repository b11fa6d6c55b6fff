/** When the user leaves the home tab, the phone keeps its figures. He sees them at the next start, until new ones come. */
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { ACTIVE_COMPANY } from '#app/common/session/company.ts'
import { isSignInOf } from '#app/kit/cloud.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'
import type { Figures } from './reports.calc.ts'

const KEY = 'tabbar1'

export interface HomeScreen {
  uid: string
  gid: string
  company: string
  figures?: Figures
  /** The number on each tile, by the tile's name. */
  counts: Record<string, number>
  predicted?: ExpectedPay
}

export interface ExpectedPay {
  salaryDate: string
  line: Doc | null
}

export const isCurrent = ({ uid, gid }: HomeScreen) => uid === da.uid && gid === da.gid

export function keepScreen(screen: HomeScreen) {
  if (isCurrent(screen)) setStorage(KEY, screen)
}

/** The figures that the phone has kept, if they belong to the present user and company. */
export function lastScreen(): HomeScreen | undefined {
  const screen = getStorage<HomeScreen>(KEY)
  if (!screen?.uid || !screen.counts) return undefined
  const isSameUser = da.uid ? screen.uid === da.uid : isSignInOf(screen.uid)
  const company = da.gid || getStorage<string>(ACTIVE_COMPANY) || screen.gid
  return isSameUser && company === screen.gid ? screen : undefined
}
