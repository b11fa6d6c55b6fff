/*
 * Checks that an address gives the same route and options whichever sign introduces its query, and
 * that an address which is written and then parsed comes back unchanged.
 */
import { expect, test } from 'vitest'
import { parseAddress, writeAddress } from './address.ts'

const LIST = 'pages/tabbar/tabbar-5/group/List'

test.each([
  [`/${LIST}?id=1&back=2`, { id: '1', back: '2' }],
  [`#/${LIST}?&back=1`, { back: '1' }],
  [`${LIST}&back=2`, { back: '2' }],
  [`/${LIST}?str=${encodeURIComponent('木 & 铁=50%')}&id=`, { str: '木 & 铁=50%', id: '' }],
  // a user has typed this address by hand: its signs are not encoded
  [`/${LIST}?str=50%`, { str: '50%' }],
  [`/${LIST}`, {}],
])('the address %s gives its page and options', (url, options) => {
  expect(parseAddress(url)).toEqual({ route: LIST, options })
})

test('options that are written into an address are read from it unchanged, and in the same order', () => {
  // The values contain =, &, # and a space, which would cut the address in wrong places if
  // writeAddress did not encode them.
  const address = { route: LIST, options: { back: '1', SelId: 'a=b&c', str: '第1组 #2' } }
  const read = parseAddress(`http://office.example/#${writeAddress(address)}`)
  expect(read).toEqual(address)
  expect(Object.keys(read.options)).toEqual(['back', 'SelId', 'str'])
})
