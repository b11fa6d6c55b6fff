/*
 * Tests the functions behind the search without drawing a page: the filters that leave out known
 * contacts, the list of chosen rows, and the lines of text on a card.
 */
import { expect, test } from 'vitest'
import { chosenWith, foundLines, scopes } from './found.calc.ts'

test('a search for strangers leaves out the user, his friends and the companies that he follows', () => {
  const friends = [
    { nickname_fid: 'ann', sex: '0' },
    { nickname_fid: 'firm', sex: '3' },
    { nickname_fid: 'shop', sex: 3 },
    { nickname_fid: '', sex: '1' },
  ]
  // `sex` counts as 3 whether it is stored as text or as a number, so both `firm` and `shop` are
  // organisations. The friend without a `nickname_fid` appears in neither list.
  expect(scopes('me', friends)).toEqual({
    friends: { uid: 'me' },
    friendM: { _id: { $nin: ['ann', 'me'] } },
    groupM: { _id: { $nin: ['firm', 'shop'] } },
  })
})

test('people whom the user has chosen to follow stay chosen while he searches for others', () => {
  const found = (nickname_fid: string, sex: string, state = 1) => ({ nickname_fid, sex, state })
  const both = [found('firm', '3'), found('ann', '0')].reduce(chosenWith, [] as object[])
  expect(both).toEqual([found('ann', '0'), found('firm', '3')])
  // The same person with `state` 0 is taken out of the list, and the others stay.
  expect(chosenWith(both, found('ann', '0', 0))).toEqual([found('firm', '3')])
})

test('a card shows each text only once, and the word 汉族 instead of its stored number', () => {
  const person = { nickname: '林小鹿', username: '13900000001', telphone: '13900000001', clan: '1', signature: '' }
  // `username` equals `telphone`, so the number stands once, in the earlier place of `username`.
  expect(foundLines(person)).toEqual(['13900000001', '汉族'])
  // an organisation has its industry in the field `clan`
  const firm = { nickname: '云杉', username: '云杉木业有限公司', clan: '家具', telphone: '13900000002', city: '' }
  expect(foundLines(firm)).toEqual(['云杉木业有限公司', '家具', '13900000002'])
  // "有限公司" alone is the form's default
  expect(foundLines({ ...firm, username: '有限公司' })).toEqual(['家具', '13900000002'])
})
