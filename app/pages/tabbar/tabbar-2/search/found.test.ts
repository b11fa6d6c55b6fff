import { expect, test } from 'vitest'
import { scopes } from './found.calc.ts'

test('friends are found among friends only, and nobody finds himself', () => {
  const friends = [
    { nickname_fid: 'ann', sex: '0' },
    { nickname_fid: 'firm', sex: '3' },
    { nickname_fid: 'shop', sex: 3 },
    { nickname_fid: '', sex: '1' },
  ]
  expect(scopes('me', friends)).toEqual({
    friends: { uid: 'me' },
    friendM: { _id: { $nin: ['ann', 'me'] } },
    groupM: { _id: { $nin: ['firm', 'shop'] } },
  })
})
