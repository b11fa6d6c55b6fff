/*
 * Checks that the guards on vouchers, lines and goods still hold when a table has a writer of its
 * own. `write` hands such a writer to `writeAs`, and it passes everything on, so a refusal must
 * come from the guards around it. The cases are derived from `vouchers`, so a new kind of voucher
 * is tested without a change here.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Doc } from '#model/request.ts'
import { Callers } from '#cloud/account/callers.ts'
import { vouchers } from '#cloud/posting/vouchers.ts'
import { count, insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { writeAs } from './index.ts'
import type { WriteAction, Writer } from '#cloud/caller/writer.ts'

let world: Awaited<ReturnType<typeof testServer>>
let boss: Awaited<ReturnType<typeof world.person>>
let gid: string

beforeAll(async () => {
  world = await testServer()
  boss = await world.person('周')
  gid = await world.foundCompany(boss, '纸鸢盒业')
})

/** Writes as if the table had a writer of its own, which only passes everything on. */
async function write(tbname: string, M_action: WriteAction, _id: string, contentObj?: Doc) {
  const { db, settings } = world
  // The caller is loaded again for each write, and each write has its own transaction, so a
  // refused one leaves nothing behind.
  const me = await new Callers(db, settings).byId(boss.uid)
  const passOn: Writer = (one, writeAsUsual) => writeAsUsual(one)
  const own = { [tbname]: { TianJia: passOn, XiuGai: passOn, ShanChu: passOn, MoRen: passOn } }
  const datar = { tbname, M_action, matchObj: { _id, gid }, contentObj }
  return db.transaction((tx) => writeAs({ db: tx, me, datar, address: '', settings }, own))
}

/**
 * Inserts past all guards, which is how a test gets records that are already used or posted.
 */
const stored = async (tbname: string, record: Doc) => (await insert(world.db, tbname, [{ gid, ...record }])).ids[0]!

test.each(vouchers.map(({ tbname, lineTable }) => [tbname, lineTable]))(
  'vouchers of %s stay protected when their table has a writer of its own',
  async (tbname, lineTable) => {
    const settled = await stored(tbname, { used: 1, dueAmount: 5 })
    // The amount has to differ: sending the stored 5 again would not count as a change.
    await expect(write(tbname, 'XiuGai', settled, { dueAmount: 6 })).rejects.toThrow('已经被使用')
    await expect(write(tbname, 'ShanChu', settled)).rejects.toThrow('已经被使用')
    const open = await stored(tbname, { dueAmount: 5 })
    await stored(lineTable, { sid: open })
    await write(tbname, 'ShanChu', open)
    expect(await count(world.db, lineTable, { sid: open })).toBe(0)
  },
)

/**
 * Vouchers without a `sign` are left out. Several may share a table, hence the sets below.
 */
const movingStock = vouchers.filter(({ sign }) => sign)

test.each([...new Set(movingStock.map(({ lineTable }) => lineTable))])(
  'a line of %s that has moved stock can’t be deleted or get another quantity outside the voucher’s form',
  async (lineTable) => {
    const line = await stored(lineTable, { quantity: 5, oldQuantity: 5 })
    await expect(write(lineTable, 'XiuGai', line, { quantity: 6 })).rejects.toThrow('已经保存过')
    await expect(write(lineTable, 'ShanChu', line)).rejects.toThrow('已经保存过')
  },
)

test.each([...new Set(movingStock.map(({ itemTable }) => itemTable))])(
  'a record of %s can’t be deleted if a line that has moved stock refers to it',
  async (itemTable) => {
    // No line is stored here, so the refusal rests on the mark `used` alone.
    await expect(write(itemTable, 'ShanChu', await stored(itemTable, { used: 1 }))).rejects.toThrow('不能删除已经')
  },
)
