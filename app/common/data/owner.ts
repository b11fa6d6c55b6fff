import type { PageData } from './com.ts'
import { da } from './da.ts'

type Owned = Pick<PageData, 'mainID'> & Partial<Pick<PageData, 'gid'>>

/** The company in which the page was opened. The user may have changed to another one since, even in another window. */
export const companyOf = ({ gid }: Partial<Pick<PageData, 'gid'>>): string => gid || da.gid

export const ownerId = (fa: Owned): string => (fa.mainID === 'uid' ? da.uid : companyOf(fa))

export const ownerOf = (fa: Owned): Record<string, string> => ({ [fa.mainID]: ownerId(fa) })
