/*
 * Checks that IPv4 addresses stay whole, mapped ones lose their prefix, and IPv6 addresses shrink
 * to their first four groups.
 */
import { expect, test } from 'vitest'
import { networkOf } from './client.ts'

test.each([
  ['10.0.0.1', '10.0.0.1'],
  ['::ffff:10.0.0.1', '10.0.0.1'],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2::'],
  ['2001:0DB8:1:2::9', '2001:db8:1:2::'],
  ['2001:db8::1', '2001:db8:0:0::'],
  ['fe80::1%eth0', 'fe80:0:0:0::'],
  ['::1', '0:0:0:0::'],
])('%s belongs to the network %s', (address, expected) => expect(networkOf(address)).toBe(expected))
