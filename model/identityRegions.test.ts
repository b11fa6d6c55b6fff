/*
 * Checks that the start of an identity number leads to the right province, even if its code is no
 * longer in use.
 */
import { expect, test } from 'vitest'
import { identityRegions } from './identityRegions.ts'

const provinceOf = (number: string) =>
  identityRegions().find(({ city }) => city.some(({ county }) => county.some((c) => number.startsWith(c.countyCode))))
    ?.provinceName

// A city's own code counts as a county, which covers 441900. 830000 is listed under 710000,
// although the first digits differ.
test.each([
  ['a district of today', '110101', '北京市'],
  ['a district that was merged', '110103', '北京市'],
  ['a county that went to another province', '512301', '四川省'],
  ['a city without districts', '441900', '广东省'],
  ['a city that had no districts until 2014', '460200', '海南省'],
  ['a resident from Taiwan', '830000', '台湾省'],
  ['no region at all', '110199', undefined],
  ['no province at all', '990101', undefined],
])('an identity number of %s', (_, code, province) => {
  expect(provinceOf(code + '199005070000')).toBe(province)
})
