/** What a write is given, and how one that does more than store what is sent is written down. */
import type { Datar, Filter, ZsgcData } from '#model/request.ts'
import type { Caller } from './caller.ts'
import type { Settings } from '#cloud/settings.ts'
import type { Database } from '#cloud/store/index.ts'

export interface Write {
  /** The transaction in which the write runs. */
  db: Database
  me: Caller
  datar: Datar
  /** The network address of the caller. */
  address: string
  settings: Settings
  /** Records that the write leaves as they are, whoever may write them. */
  except?: Filter
  /** Somebody asks whether it may be done, and nothing of it is kept: no other record is written for that. */
  isTried?: boolean
}

export type Writer = (write: Write, ordinarily: (write: Write) => Promise<ZsgcData>) => Promise<ZsgcData>

/** Both, one around the other. */
export const wrap =
  (outer: Writer, inner: Writer): Writer =>
  (write, ordinarily) =>
    outer(write, (changed) => inner(changed, ordinarily))

export type WriteAction = 'TianJia' | 'XiuGai' | 'ShanChu' | 'MoRen'
export type Writers = Partial<Record<WriteAction, Writer>>
