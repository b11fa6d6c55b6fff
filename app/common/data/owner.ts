import type { PageData } from './com.ts'
import { da } from './da.ts'

type Owned = Pick<PageData, 'mainID'> & Partial<Pick<PageData, 'gid'>>

/**
 * Whose the records of a page are: its user's, or those of the company in which it was begun. He may have gone on in
 * another one since, in another window too.
 */
export const ownerId = ({ mainID, gid }: Owned): string => (mainID === 'uid' ? da.uid : gid || da.gid)

export const ownerOf = (fa: Owned): Record<string, string> => ({ [fa.mainID]: ownerId(fa) })
