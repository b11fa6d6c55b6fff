import { da } from './da.ts'

export const unread = () => (da.friendList || []).reduce((sum, { infoCount }) => sum + (Number(infoCount) || 0), 0)
