import type { PageData } from './com.ts'
import { da } from './da.ts'

type Owned = Pick<PageData, 'mainID'> & Partial<Pick<PageData, 'gid'>>

/** The company in which the page was opened. The user may have gone to another one since, in another window too. */
export const companyOf = ({ gid }: Partial<Pick<PageData, 'gid'>>): string => gid || da.gid

/** The id of the user or the company to whom the page's records belong. */
export const ownerId = (fa: Owned): string => (fa.mainID === 'uid' ? da.uid : companyOf(fa))

export const ownerOf = (fa: Owned): Record<string, string> => ({ [fa.mainID]: ownerId(fa) })
