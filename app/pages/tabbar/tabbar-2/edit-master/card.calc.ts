/** The card that a user may keep about a friend, in `remark` of the friend's record. No page shows its form yet. */
import { isMaskedNumber } from '#model/phone.ts'
import type { Doc } from '#model/request.ts'
import { cardOf } from '../msg-maste-rtest/shown.calc.ts'

export function cardFor(friend: Doc): Doc {
  const { nickname = '', username = '', birthday = '', telphone = '', city = '' } = friend
  return (
    cardOf(friend) ?? {
      nickname,
      username,
      birthday,
      telphone: isMaskedNumber(telphone) ? '' : telphone,
      city,
      address: '',
      deliveryMethod: '',
      moneyMethod: '',
      email: '',
      otherAccount: [{ payName: '微信', usName: nickname, account: '' }],
      payAccount: [{ payName: '', usName: nickname, account: '' }],
    }
  )
}

const lists = ['array', 'checkGroup', 'file']

export function withLists(card: Doc, columns: { id: string; type: string }[]) {
  for (const { id, type } of columns) {
    const value = card[id]
    if (lists.includes(type) && !Array.isArray(value)) card[id] = value ? [value] : []
  }
  return card
}
