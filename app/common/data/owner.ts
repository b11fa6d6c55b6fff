import type { PageData } from './com.ts'
import { da } from './da.ts'

type Owned = Pick<PageData, 'mainID'> & Partial<Pick<PageData, 'gid'>>

/** The company in which a page was begun. Its user may have gone on in another one since, in another window too. */
export const companyOf = ({ gid }: Partial<Pick<PageData, 'gid'>>): string => gid || da.gid

/** Whose the records of a page are: its user's, or its company's. */
export const ownerId = (fa: Owned): string => (fa.mainID === 'uid' ? da.uid : companyOf(fa))

export const ownerOf = (fa: Owned): Record<string, string> => ({ [fa.mainID]: ownerId(fa) })
