/** How a table is described: once, in the `data.ts` beside its pages, for the pages, the server and the tests alike. */
import type { PageWords } from './page.ts'
import type { Datar, Doc } from './request.ts'

export type Deciders = 'position' | 'members' | 'owner' | 'writer' | 'administrator' | 'founder'

export interface Rights {
  look: boolean
  add: boolean
  edit: boolean
  del: boolean
}

/** A check, filler or number generator of the check library, called by its name with parameters bound by name. */
export interface CheckCall {
  name: string
  param: Record<string, unknown>
}

export interface ColumnItem {
  name: string
  _id?: string | number
  /** Sub-fields of `array` columns: label, key in the element, hint, and fixed choices. */
  cnName?: string
  placeholder?: string
  inputmode?: Column['inputmode']
  source?: { name: string; _id: string | number }[]
}

export interface Column {
  id: string
  title: string
  type: string
  width?: string
  hidden?: boolean
  readOnly?: boolean
  /**
   * Closed to colleagues: only users whose position names the table, or one of these others, see the field, and the
   * person whom the record is about.
   */
  closed?: readonly string[]
  /** The column's settings may be changed in the column popup. */
  isEdit?: boolean
  isPrint?: boolean
  defaultVal?: unknown
  /** The field cannot stay empty: its default comes back. */
  refills?: boolean
  /** The user types this date; in other tables saving a record sets this field. */
  typed?: boolean
  /** Machines write these numbers, too, and without the zeros in front: 0101 and 101 are one. */
  ignoresZeros?: boolean
  funs?: CheckCall[]
  /** Stands in the empty field; for lines that the form makes itself, as long as the user has chosen no partner. */
  placeholder?: string
  /** Stands below the field while it may be changed: what it does that its title does not say. */
  hint?: string
  /** The keyboard that a text of digits is typed on, or a number. Those for digits alone may lack the minus. */
  inputmode?: 'tel' | 'numeric' | 'decimal' | 'text'
  /** Users type a deduction here, as a number below 0. For one above 0 the app asks whether the sum should rise. */
  deducts?: boolean
  /** A day that lies so many years back as a rule: it is asked for without its hour, and never in the future. */
  yearsBack?: number
  /** Any day of a month stands for all of it. */
  isMonth?: boolean
  /** Holds the name of a collection, which people know by another one. */
  namesTable?: boolean
  maxlength?: string | number
  focus?: boolean
  autoHeight?: boolean
  /** Choices of a group, or the sub-fields of an `array` column. */
  items?: ColumnItem[]
  /** Fixed candidates of a combo box. */
  source?: unknown[]
  /** The request that looks candidates up in another table. */
  datar?: Partial<Datar>
  /** Titles and ids of the table's columns in which `datar` looks, filled when a page starts. */
  colArr?: [string[], string[]]
  goToURL?: string // where a user adds the record that he has not found
  /** The table that a picker column picks from. */
  selTbname?: string
  selisEdit?: boolean
  /**
   * Names the worker who asks for something and waits for approval: the user himself. From the menu, a user who may
   * change such records names another one.
   */
  isWriter?: boolean
  /** The server deletes no picked record while others name it. Its refusal tells their number, and then this text. */
  holds?: string
  selColName?: string
  selColNames?: string[]
  gotoURL?: string // the directory of the list from which a picker column's user picks
  returnObj?: boolean
  /** The table whose records a card column shows. */
  cardTbname?: string
  /** The field of the record that names the table instead, where it is another one from record to record. */
  cardTbnameIn?: string
  toCardURL?: string // the directory of the pages of `cardTbname`
  /** What the column designer sets: alignment, the kind of value with its checks, and checks as texts. */
  align?: string
  valueType?: unknown[]
  valueCheck?: string[]
  /** Notes that no page acts on. */
  focus1?: boolean
  findTbname?: string
}

/** One place on a record card; its position in the list gives its role: picture, title, state icon, badge, lines. */
export interface CardSlot {
  project: string
  cnColName: string
  colname: string
  title: string
  /** The card shows the label before the value. */
  checked: boolean
  /** Index of `colname` among the columns, filled when a page starts; -1 when there is none. */
  ind?: number
}

export interface MenuEntry {
  cnName: string
  url: string
  src?: string
  cardTbname?: string
  detail?: MenuEntry[]
  /** The tab of the workbench that shows the tile, and how many things wait behind it. */
  type?: string
  count?: number
}

export interface TableOptions {
  tbname: string
  columns: Column[]
  /** The slots of a record's card, in this order: picture, title, state, badge, and then a line each. */
  listMode: CardSlot[]
  data?: unknown[][]
  /** The sheet's own texts, where they differ. */
  text?: Record<string, string>
  minDimensions?: [string | number, number]
  allowToolbar?: boolean
}

export interface TableData extends PageWords {
  /** The collection's name; empty for menus. */
  tbname: string
  tb_options?: TableOptions
  /** Whose the rows are: a company's ("gid", also when missing) or a person's ("uid"). */
  mainID?: 'gid' | 'uid'
  /** Lists show the companies that the user works in, or all accounts, in place of the owner's rows. */
  rowsOf?: 'companies' | 'accounts'
  /**
   * Who may write, for the forms and the server alike: users whose position lets them (usual for a company's tables),
   * all members, the owner (usual for personal tables) or the administrator. What a "writer" has written the
   * administrator reads and deletes, too. Any user may found a company; it is kept by its founder, and by users whose
   * position lets them.
   */
  rights?: Deciders
  /** A user whose position does not name the table may not even look at it, as he may at other tables. */
  closed?: boolean
  /** Records are about their owner himself. The trial account stores none of them: anybody can sign in to it. */
  isPrivate?: boolean
  /** The server deletes no company that has such records. Its refusal tells their number, and then this text. */
  provesUse?: string
  /** The server deletes no such record while others name it. Its refusal ends with this advice, which may be empty. */
  keptInUse?: string
  /** Records of people: a visitor with a link to them sees what their cards show, and nothing else. */
  sharedAsCards?: boolean
  /**
   * What the firm keeps to itself when it shares such records: a visitor with a link sees these fields neither in them
   * nor in their lines, nor in what these name.
   */
  sharedWithout?: string[]
  /** What the button says that leads from its list to a new record; usually "去添加". */
  addText?: string
  /** Where a record opens, if not on the page "Edit" beside the list. */
  formPage?: string
  /** The column by which people call its records, where it is not the first: a search begins there. */
  calledBy?: string
  /** The field with a time by which lists for picking are sorted, the latest first. */
  pickedBy?: string
  /** The table of the lines in which such goods are bought: a new line gets the price that was paid for them last. */
  boughtIn?: string
  /** Pages ask for a record by its id alone; for others they also name the owner. */
  foundById?: boolean
  /**
   * Lists that grow without end: what each of these fields holds are rows of the named table. A record brings the
   * newest.
   */
  endless?: Record<string, string>
  /** A table refers to each of these records once: pickers leave out those that it refers to already. */
  boundOnce?: boolean
  /** The lines are work on goods that went out, and paid by their price. */
  isPieceWork?: boolean
  /** The rows that a new company starts with, column by column: the lists are equally long. */
  defaultData?: Record<string, unknown[]>
  /** These rows only show what a record looks like, by an invented person: a real company starts without them. */
  sampleRows?: boolean
  drawerData?: { noapp?: MenuEntry[]; app?: MenuEntry[] }
  /** Marks a line table: whether its lines put goods into stock or take them out. */
  symbols?: '+' | '-' | ''
  /**
   * What is printed of each line, as far as a line has something there; fields of the record that it refers to may be
   * among them.
   */
  printColumns?: string[]
  /**
   * An exported file has these columns, too, though they are not printed or stand on no card: those of the records
   * themselves, or of the people whom the lines name.
   */
  exportsToo?: string[]
  /** The field by which a picked record leads to the one that the line names: from a picked punch to its worker. */
  linesNameBy?: string
  /** Users can delete stored lines: these have changed no stock and paid no debt. */
  linesCanGo?: boolean
  /** The shifts by which a sheet judges staff whose position names none. */
  attType?: Doc[]
  /** The first column of the records names no person or company. */
  withoutPartner?: boolean
  /** The field with a record's month. A second record for it would count all again: its user is asked first. */
  onceAMonth?: string
  /** Saving a record also changes the balance of the company itself. */
  movesCash?: boolean
  /** Notes on how lines are picked, on their price columns, and a hint for the list: no page acts on them. */
  findType?: 'SeDetail' | 'NoEnd'
  symboColname?: string[]
  helphInfo?: { list: string }
  permission?: Rights
}
