/** `com`: the data with which every page begins. The description of a table replaces some of it. */
import { barConfig } from '#app/words/bar.ts'
import { FILE_LIMIT } from '#model/files.ts'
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
  /** The user can add no more records when his list has so many. */
  maxCount: 1_000_000,
  /** Places of the columns with the record's own number and the customer's order number; -1 if there is none. */
  serialCodeInd: -1,
  supplierCodeInd: -1,
  /** True once a menu page, the workbench or a chat shows its content. */
  show: '' as string | boolean,
  /** A name from the page before: the friend's name for a chat, or the name for a new record. */
  str: '',
  detail: {},
  quote: {},
  /** How many files a record may have, and of how many MB each. No page reads the `route`. */
  limit: { Count: 3, Size: FILE_LIMIT, route: '../' },
  upfileTitle: '上传照片/文件等',
  printType: 'print9',
  /** `opid` and `optionid` say what the page is opened for: "supplierId" and the id of a supplier, for example. */
  opid: '',
  optionid: '',
  /** The company that was active when the page was opened. */
  gid: '',
  disabled: false,
  /** If true, cards ignore long presses, and have a field for a quantity if the user picks them for another page. */
  cardNumBoxshow: false,
  /** The requests of a list: for all rows, and for those that the user has searched. */
  zuvEvt1: '' as ZuvEvt | '',
  searchZuvEvt: '' as ZuvEvt | '',
  headArr: '' as [columnTitles: string[], columnIds: string[], columnPlaces: number[]] | '',
  /** An empty text for each column: a new record begins with these. */
  Col: '' as Doc | '',
  /** The fields that sheets and combo boxes load, or leave out if marked with 0. */
  Colr: { register_ip: 0 } as Record<string, unknown>,
  /** What a form remembers about its record, for example which samples it has filled in. Drafts include this memory. */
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
  /** Pictures and colours of the mark on a card that shows the state of its record. */
  icon: [
    ['lucency.png', 'qizhi.png', 'gantanhao.png'],
    ['#ffffff', '#ffffff', '#ffffff'],
  ] as [string[], string[]],
}

/** `fa`: the data of a page, which its components share. It is made once, and then changed in place. */
export interface PageData extends Defaults, Omit<TableData, keyof typeof com> {
  /** The page data for the table of the lines, and for the table to which the records refer. Empty if there is none. */
  detail: PageData
  quote: PageData
  /** The user picks records here for another page. */
  sign?: string
  /** The rights of the user are being loaded. Until then the bar offers no tools. */
  waitsForRights?: boolean
  /** Columns that a sheet hides from this user alone, because the server does not send him their values. */
  hiddenFromUser?: string[]
  searchFilter?: Filter
  /** A visitor with a link sees sums over many records, and cannot open them. */
  showsSums?: boolean
  /** Records of other tables to which the shown ones refer, by id, with the page data of their table. */
  referred?: Record<string, { record: Doc; page: PageData }>
}

type Defaults = Omit<typeof com, 'detail' | 'quote'>
