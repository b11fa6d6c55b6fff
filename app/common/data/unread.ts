/*
 * Sums `infoCount` over the friends; unloaded friends, missing counts and non-numbers add 0.
 */
import { da } from './da.ts'

export const unreadMessages = () =>
  (da.friendList || []).reduce((sum, { infoCount }) => sum + (Number(infoCount) || 0), 0)
