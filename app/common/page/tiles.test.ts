/*
 * Checks that `getLook` drops a count when the company id changes during the request, by leaving
 * the mocked request open until the id is set.
 */
import { expect, test, vi } from 'vitest'
import { da } from '#app/common/data/da.ts'
import { pageData } from './page.ts'
import { getLook, type Tile } from './tiles.ts'

const replies = vi.hoisted(() => [] as ((data: { total: number }) => void)[])
vi.mock('#app/common/request/request.ts', () => ({ zuvData: () => new Promise((resolve) => replies.push(resolve)) }))

test('a user who has gone to another company sees no counts of the old one', async () => {
  Object.assign(da, { gid: 'before', pageRout: [{ route: 'pages/x', pageName: ['List'], tbname: 'T_x' }] })
  for (const [gid, count] of [
    ['before', 7],
    ['after', 0],
  ] as const) {
    const tile: Tile = { cnName: '', url: '/pages/x/List?id=', cardTbname: 'T_x', count: 0 }
    da.gid = 'before'
    getLook([tile], undefined, pageData())
    Object.assign(da, { gid })
    // Counting runs up to its request before `getLook` returns, so the resolver is already here;
    // `setImmediate` then lets the promise steps finish.
    replies.pop()!({ total: 7 })
    await new Promise(setImmediate)
    expect(tile.count).toBe(count)
  }
})
