import { changedParts } from '#model/shares.ts'
import { waitForTurn } from '#cloud/posting/turn.ts'
import { find, merge } from '#cloud/store/index.ts'
import { targetsOf } from './targets.ts'
import type { Writer, Writers } from '#cloud/caller/writer.ts'

/** When one shareholder puts money in or takes it out, the shares of all others change. */
const divideAnew: Writer = async (write, writeAsUsual) => {
  if (write.isTrialDeletion) return writeAsUsual(write)
  const { db, me, datar } = write
  const { tbname, M_action, contentObj } = datar
  const records = M_action === 'TianJia' ? [contentObj ?? []].flat() : await find(db, tbname, await targetsOf(write))
  const companies = [...new Set(records.map((record) => record.gid))].filter((gid) => me.companies.has(gid)).sort()
  // without turns, two saves at the same moment could each wait for a record that the other has locked
  for (const gid of companies) await waitForTurn(db, tbname, gid)
  const reply = await writeAsUsual(write)
  for (const gid of companies) await merge(db, tbname, changedParts(await find(db, tbname, { gid })))
  return reply
}

export const shareholdings: Writers = { TianJia: divideAnew, XiuGai: divideAnew, ShanChu: divideAnew }
