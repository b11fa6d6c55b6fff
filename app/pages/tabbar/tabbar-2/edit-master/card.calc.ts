/** The user's own card for a friend: a contact's fields, kept with the friend as a list of one. */
import { isPartOfNumber } from '#model/phone.ts'
import type { Doc } from '#model/request.ts'
import { cardOf } from '../msg-maste-rtest/shown.calc.ts'

/** Who has none begins with what the friend says of himself, and with accounts that show what belongs where. */
export function cardFor(friend: Doc): Doc {
  const { nickname = '', username = '', birthday = '', telphone = '', city = '' } = friend
  return (
    cardOf(friend) ?? {
      nickname,
      username,
      birthday,
      telphone: isPartOfNumber(telphone) ? '' : telphone,
      city,
      address: '',
      deliveryMethod: '',
      moneyMethod: '',
      email: '',
      otherAccount: [{ payName: '微信', usName: nickname, account: '' }],
      payAccount: [{ payName: '示例银行', usName: nickname, account: '6200...' }],
    }
  )
}

const lists = ['array', 'checkGroup', 'file']

/** Fields that show lists get one, also of a single value. */
export function withLists(card: Doc, columns: { id: string; type: string }[]) {
  for (const { id, type } of columns) {
    const value = card[id]
    if (lists.includes(type) && !Array.isArray(value)) card[id] = value ? [value] : []
  }
  return card
}
