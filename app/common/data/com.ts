/** `com`: the defaults of every page's data. A page copies them; its table's description replaces whole keys. */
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
  /** So many records an owner may have in the table. */
  maxCount: 1_000_000,
  /** The place, among the columns, of the one with the record's number; -1 while it is unknown. */
  serialCodeInd: -1,
  /** The place of the column with the customer's order number; -1 when there is none. */
  supplierCodeInd: -1,
  /** The content of a menu page has been loaded. */
  show: '' as string | boolean,
  /** A name that the page is opened with: of a chat's partner, or of a new record. */
  str: '',
  detail: {},
  quote: {},
  /** So many files a record may have, of so many MB each. No page reads the `route`. */
  limit: { Count: 3, Size: 95, route: '../' },
  upfileTitle: '上传照片/文件等',
  printType: 'print9',
  /** The option of the address that says what the page is opened for, and its value: "supplierId", a partner's id. */
  opid: '',
  optionid: '',
  /** The company whose records the page shows; set when the page begins. */
  gid: '',
  /** The user cannot change the form. */
  disabled: false,
  /** Where records are picked, each card has a field for a quantity. */
  cardNumBoxshow: false,
  /** The request that brings the rows of a list, and that of its search. */
  zuvEvt1: '' as ZuvEvt | '',
  searchZuvEvt: '' as ZuvEvt | '',
  headArr: '' as [string[], string[], number[]] | '',
  Col: '' as Doc | '',
  /** Which fields a request for the records brings; those marked with 0 it leaves out. */
  Colr: { register_ip: 0 } as Record<string, unknown>,
  /** What the page's own arithmetic remembers of the record on its form; a draft keeps it, too. */
  memory: {} as Doc,
  drawerData: placeholderMenu(),
  config: barConfig(),
  isLoad: 'loading' as 'loading' | 'more' | 'noMore',
  /** Whether the records belong to a company or to a user. */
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
 * `fa`: a page's data, which it shares with its components: the defaults, the table's description, and what the page
 * has learned since. Made once and changed in place. The start of the page fills `headArr` with the columns' titles,
 * ids and places, and `Col` with an empty record.
 */
export interface PageData extends Defaults, Omit<TableData, keyof typeof com> {
  /** The page data of the lines' table, and of the table that the records name; empty where there is none. */
  detail: PageData
  quote: PageData
  /** The page picks records for another one. */
  sign?: string
  /** The user's rights are still being loaded, and the bar has no tools yet. */
  asksRights?: boolean
  /** The ids of columns that are hidden from this user alone, since the server does not tell him their values. */
  hiddenFromUser?: string[]
  /** What the search form asks for. */
  searchFilter?: Filter
  /** The rows are sums over many records, and cannot be opened or changed. */
  showsSums?: boolean
  /** Records of any table that the shown ones name, by their ids; each with its table's page data. */
  referred?: Record<string, { record: Doc; page: PageData }>
}

type Defaults = Omit<typeof com, 'detail' | 'quote'>
