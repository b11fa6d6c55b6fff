import type { Datar, Doc, Filter, ZsgcData } from '#model/request.ts'
import type { Database, ViewOf } from './types.ts'

/** Answers ChaXun, ChaXunCount, ChaXunSum, ChaXunFL, ChaXunFLSUM and Max with what the caller may see. */
export async function read(_db: Database, _datar: Datar, _viewOf: ViewOf): Promise<ZsgcData> {
  throw new Error('being written')
}

export interface Page {
  /** Largest first; without it the newest come first. */
  sortText?: string
  page?: number
  /** All, unless given. */
  pageSize?: number
}

/** For the server's own use: no rights apply. */
export async function find(_db: Database, _tbname: string, _filter: Filter, _page: Page = {}): Promise<Doc[]> {
  throw new Error('being written')
}

export async function findOne(_db: Database, _tbname: string, _filter: Filter): Promise<Doc | undefined> {
  throw new Error('being written')
}

export async function count(_db: Database, _tbname: string, _filter: Filter): Promise<number> {
  throw new Error('being written')
}

/** The records, in the order of their ids, and nobody else changes them before the transaction ends. */
export async function lockRows(_tx: Database, _tbname: string, _ids: string[]): Promise<Doc[]> {
  throw new Error('being written')
}
