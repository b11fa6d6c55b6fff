/** The ways a list can be opened: what it loads, what stands in place of the add button, and what a tap on a card does. */
import type { Datar, Doc, Filter } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { directoryOf } from '#app/templates/entityPage.ts'
import { companyFilter } from '#app/common/fun/company.ts'
import { ownerOf } from './list.ts'
import type { List } from './list.ts'
import { menuOf } from './menu.ts'
import { pick } from './navigation.ts'

type Query = Partial<Datar> & { tbname: string }

export interface Mode {
  /** Resolves the request for the rows; nothing when the mode shows what it was given or found by itself. */
  load?: (list: List, optionid: string) => Query | undefined | Promise<Query | undefined | void> | void
  caption?: string
  /** A tap on a card; without one the record opens. */
  tap?: (list: List, row: Doc, index: number, colname: string) => void
}

const others = (): Filter => ({ _id: { $nin: [...da.ninIdArr] } })
const noIds = { f_ids: 0 }

/** Tables whose list is not simply the owner's rows. */
const sources: Record<string, (picking: boolean) => Query | Promise<Query>> = {
  companies: async (picking) => ({
    tbname: 'T_group',
    matchObj: { ...(await companyFilter()), ...(picking ? others() : {}) },
    projectObj: { vis_d: 0 },
    pageSize: 500,
  }),
  accounts: (picking) => ({
    tbname: 'uni-id-users',
    matchObj: { ...others(), uid: picking ? { $ne: 1 } : '' },
    projectObj: { ...noIds, password: 0, token: 0 },
  }),
}

const ownRows = (picking: boolean) => (list: List) =>
  sources[list.fa.rowsOf]?.(picking) ?? {
    tbname: list.fa.tbname,
    matchObj: { ...others(), ...ownerOf(list.fa) },
    projectObj: noIds,
  }

const modes: Record<string, Mode> = {
  id: { load: ownRows(false) },
  editId: { load: ownRows(false) },
  SelId: { load: ownRows(true), tap: (_, row) => pick(row) },
  menuId: {
    load(list) {
      list.tbData = menuOf(directoryOf(list.$page.route), da.pageRout || [])
    },
  },
}

export const modeOf = (opid: string): Mode => modes[opid] ?? {}

/** A page that picks for another one shows so; its rights may arrive later than its rows and would undo it. */
export function dress({ fa }: List) {
  if (!fa.sign) return
  Object.assign(fa.config, { title: '请选择...', img3: 'affirm.png', rightIcon: 'search' })
  fa.permission.del = false
}
