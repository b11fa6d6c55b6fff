/** The write that a request asks for, and the functions by which some tables add work of their own to it. */
import type { Datar, Filter, ZsgcData } from '#model/request.ts'
import type { Caller } from './caller.ts'
import type { Settings } from '#cloud/settings.ts'
import type { Database } from '#cloud/store/index.ts'

export interface Write {
  /** The transaction in which the write runs. */
  db: Database
  me: Caller
  datar: Datar
  address: string
  settings: Settings
  /** Records that this write must leave alone, such as used vouchers. */
  except?: Filter
  /** The server only tries out whether the records can be deleted: no sums need an update. */
  isTrialDeletion?: boolean
}

/** A table's own work around `writeAsUsual`, such as new sums for a voucher whose line a user has changed. */
export type Writer = (write: Write, writeAsUsual: (write: Write) => Promise<ZsgcData>) => Promise<ZsgcData>

/** Makes one writer of two: `outer` runs `inner` where it would run the usual write. */
export const wrap =
  (outer: Writer, inner: Writer): Writer =>
  (write, writeAsUsual) =>
    outer(write, (changed) => inner(changed, writeAsUsual))

export type WriteAction = 'TianJia' | 'XiuGai' | 'ShanChu' | 'MoRen'
export type Writers = Partial<Record<WriteAction, Writer>>
