/**
 * `com`: what the data of every list, editor and menu page starts from. A page's data is a deep copy of this,
 * overlaid key by key with its table's description; a key of the description replaces the default whole.
 */
import { barConfig } from '#app/words/bar.ts'
import type { Rights, TableData } from '#model/table.ts'
import type { Doc, Filter, ZuvEvt } from '#model/request.ts'
import { placeholderMenu } from '#app/words/menus.ts'
import { tools } from '#app/words/tools.ts'
import type { Tool } from '#model/page.ts'

export type { Tool }

const { excelout, save, print, share, selectDelete, allDelete } = tools('save')

export const com = {
  M_action: 'ChaXun' as string,
  page: 1,
  pageSize: 10,
  maxCount: 1_000_000,
  /** Index of the column that holds the voucher number; -1 until it was looked for. */
  serialCodeInd: -1,
  /** Index of the column that holds the customer's own order number; -1 when there is none. */
  supplierCodeInd: -1,
  show: '' as string | boolean,
  str: '',
  detail: {},
  quote: {},
  limit: { Count: 3, Size: 95, route: '../' },
  upfileTitle: '上传照片/文件等',
  printType: 'print9',
  opid: '',
  optionid: '',
  /** The company whose records the page shows, once it has begun. */
  gid: '',
  disabled: false,
  cardNumBoxshow: false,
  zuvEvt1: '' as ZuvEvt | '',
  searchZuvEvt: '' as ZuvEvt | '',
  headArr: '' as [string[], string[], number[]] | '',
  Col: '' as Doc | '',
  Colr: { register_ip: 0 } as Record<string, unknown>,
  /** What the page's own arithmetic remembers of the record on its form; goes and comes back with a draft. */
  memory: {} as Doc,
  drawerData: placeholderMenu(),
  config: barConfig(),
  isLoad: 'loading' as 'loading' | 'more' | 'noMore',
  mainID: 'gid' as 'gid' | 'uid',
  permission: { look: true, add: true, edit: true, del: true } as Rights,
  tool: {
    excelout,
    save,
    selectSave: { ...save, comm: 'selectSave', cnName: '确定', check: false },
    print,
    share,
    selectDelete,
    allDelete,
  } as Record<string, Tool>,
  icon: [
    ['lucency.png', 'qizhi.png', 'gantanhao.png'],
    ['#ffffff', '#ffffff', '#ffffff'],
  ] as [string[], string[]],
}

/**
 * `fa`: a page's whole data as its components get it: the defaults, the table's description, and what the page finds out
 * as it goes. Made once, changed in place, shared by reference. `headArr` and `Col` (titles, ids and indexes of the
 * columns; the empty record) are filled when the page starts.
 */
export interface PageData extends Defaults, Omit<TableData, keyof typeof com> {
  /** The page data of the lines' table, and of the one that the records refer to; empty where there is none. */
  detail: PageData
  quote: PageData
  /** The page picks records for another one. */
  sign?: string
  /** What the user may do here is not known yet, nor what the bar offers him. */
  asksRights?: boolean
  /** What the search form asks for. */
  searchFilter?: Filter
  /** The rows are sums, and no records. */
  showsSums?: boolean
  /** The records that others refer to by the name of their table, by their ids; each with its table's page data. */
  referred?: Record<string, { record: Doc; page: PageData }>
}

type Defaults = Omit<typeof com, 'detail' | 'quote'>
