/*
 * Hands adding, changing and removing friends to functions of the chat.
 */
import { addFriends, changeFriends, removeFriends } from '#cloud/chat/friends.ts'
import { policy } from './rules/policy.ts'

export default policy({ writes: { TianJia: addFriends, XiuGai: changeFriends, ShanChu: removeFriends } })
