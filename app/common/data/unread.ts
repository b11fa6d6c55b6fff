import { da } from './da.ts'

/** How many messages the user has not read, from all friends together. */
export const unread = () => (da.friendList || []).reduce((sum, { infoCount }) => sum + (Number(infoCount) || 0), 0)
