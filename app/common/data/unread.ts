import { da } from './da.ts'

/** How many messages of all friends together the user has not seen. */
export const unread = () => (da.friendList || []).reduce((sum, { infoCount }) => sum + (Number(infoCount) || 0), 0)
