/** The settings of a table. Each has a `data.ts` beside its pages, which app, server and tests read. */
import type { PageSettings } from './page.ts'
import type { Datar, Doc } from './request.ts'

export type Deciders = 'position' | 'members' | 'owner' | 'writerAndAdministrator' | 'administrator' | 'founder'

export interface Rights {
  look: boolean
  add: boolean
  edit: boolean
  del: boolean
}

export interface CheckCall {
  name: string
  param: Record<string, unknown>
}

/** A choice of a group (its text and id), or a sub-field of an `array` column (its key, label, hint and choices). */
export interface ColumnItem {
  name: string
  _id?: string | number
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
  /** Hidden, unless the user's position names this table or one of those listed here, or the record is about him. */
  openedBy?: readonly string[]
  /** Users can change the settings of the column in the column popup. */
  isEdit?: boolean
  isPrint?: boolean
  defaultVal?: unknown
  /** If the user empties the field, its default comes back. */
  refills?: boolean
  /** For `up_time`: the user enters it himself. In most other tables it is the time of the last change. */
  typed?: boolean
  /** Some machines write these numbers without the zeros in front, so 0101 and 101 are the same. */
  ignoresZeros?: boolean
  funs?: CheckCall[]
  /** Shown in the empty field. In a pay run, for example, the hint for lines disappears once a department is chosen. */
  placeholder?: string
  /** Shown below the field: what it does, if its title does not tell. */
  hint?: string
  /** The keyboard that the phone opens. Those for digits may lack the minus. */
  inputmode?: 'tel' | 'numeric' | 'decimal' | 'text'
  /** A deduction, typed as a number below 0. If it is above 0, the app asks the user whether he means that. */
  deducts?: boolean
  /** The column holds a past day, such as a birthday. The app first suggests the day this many years ago. */
  yearsBack?: number
  isMonth?: boolean
  /** Holds the name of a table, which users read as its title. */
  namesTable?: boolean
  maxlength?: string | number
  focus?: boolean
  items?: ColumnItem[]
  /** Fixed candidates of a combo box. */
  source?: unknown[]
  /** The request that finds candidates among stored records. */
  datar?: Partial<Datar>
  /** Titles and ids of the columns in which `datar` searches, filled when a form or sheet opens. */
  colArr?: [string[], string[]]
  goToURL?: string // where a user adds the record that he has not found
  /** The table from which the user picks. */
  selTbname?: string
  /** The user can also type the name, without picking a record. */
  selisEdit?: boolean
  /** The worker who asks for leave or money: the user himself, unless he may enter such records for others. */
  isWriter?: boolean
  /** A record picked in this column can't be deleted. The user reads this text, with the number of uses as N. */
  blocksDeletion?: string
  selColName?: string
  selColNames?: string[]
  gotoURL?: string // the directory of the list from which a picker column's user picks
  /** The page itself copies what it needs from the picked record. */
  returnObj?: boolean
  /** The table whose records a card column shows. */
  cardTbname?: string
  /** The field that names the table, if it differs from record to record. */
  cardTbnameIn?: string
  toCardURL?: string // the directory of the pages of `cardTbname`
  /** Usually set by the column designer. */
  align?: string
  valueType?: unknown[]
  valueCheck?: string[]
  /** No page uses these last three settings. */
  autoHeight?: boolean
  focus1?: boolean
  findTbname?: string
}

/** A place on the card of a record. The first four are picture, title, state and category; the others are lines. */
export interface CardSlot {
  project: string
  cnColName: string
  colname: string
  title: string
  /** The label stands before the value. */
  checked: boolean
  /** The place of `colname` among the columns, filled when a page starts; -1 if there is none. */
  ind?: number
}

export interface MenuEntry {
  cnName: string
  url: string
  src?: string
  /** A tile shows how many records of this table wait, as `count`. */
  cardTbname?: string
  detail?: MenuEntry[]
  /** The tab of the workbench with this tile. */
  type?: string
  count?: number
}

export interface TableOptions {
  tbname: string
  columns: Column[]
  listMode: CardSlot[]
  data?: unknown[][]
  text?: Record<string, string>
  minDimensions?: [string | number, number]
  allowToolbar?: boolean // no code reads it
}

export interface TableData extends PageSettings {
  /** Empty for menus. */
  tbname: string
  tb_options?: TableOptions
  /** The rows belong to a company ("gid", the default) or to a user ("uid"). */
  mainID?: 'gid' | 'uid'
  /** "companies": lists show the companies in which the user works. "accounts": they show accounts for him to pick. */
  rowsOf?: 'companies' | 'accounts'
  /**
   * Who may write. Usually the position of a user decides in the tables of a company, and the owner in those of a user.
   * With "writerAndAdministrator" the administrator also reads and deletes what users have written. With
   * "founder" every user may add records and change his own; others may change them if their position allows it.
   */
  rights?: Deciders
  /** Users may not even look at the table, unless their position names it. */
  closedWithoutRight?: boolean
  /** The trial account can't read or store such records, since anybody can sign in to it. */
  closedToTrial?: boolean
  /** The server deletes no company with such records. The user reads this text, with their number as N. */
  blocksCompanyDeletion?: string
  /** The server deletes no record to which others refer. The refusal ends with this advice, which may be empty. */
  keptInUse?: string
  /** Records of people or partners. A visitor with a link to them sees only what is on their cards. */
  describesPeople?: boolean
  /** Fields that a visitor with a link does not see: in the records, in their lines, and in what these refer to. */
  hiddenFromVisitors?: string[]
  /** The text of the button for a new record, if not "去添加". */
  addText?: string
  /** The page on which a record opens, if not "Edit". */
  formPage?: string
  /** The column with the name of a record, if it is not the first. Searches begin there. */
  nameColumn?: string
  /** The field with a time by which lists for picking are sorted, the latest first. */
  pickersSortBy?: string
  /** The table with the purchases of these articles: the line of a new purchase gets the price of the last one. */
  purchasesIn?: string
  /** Users also open records of which they are not the owner. */
  isFoundByIdAlone?: boolean
  /**
   * The keys are fields with a long list, such as the log of a chat. Each value names the table with the rows of that
   * list. A record comes only with the newest rows.
   */
  endless?: Record<string, string>
  /** When the user picks an account for a new worker, for example, the list leaves out accounts of other workers. */
  pickedOnce?: boolean
  /** The lines pay workers for work on delivered goods, by the price of the goods. */
  isPieceWork?: boolean
  /** The rows of a new company, column by column. The lists are equally long. */
  defaultData?: Record<string, unknown[]>
  /** New companies don't get `defaultData`: it is only an example, with an invented person. */
  startsEmpty?: boolean
  drawerData?: { noapp?: MenuEntry[]; app?: MenuEntry[] }
  /** In tables of lines: "+" puts goods into stock, "-" takes them out. Lines without goods may have a sign, too. */
  symbols?: '+' | '-' | ''
  /** The printed columns of the lines. They can be fields of the record to which a line refers. */
  printColumns?: string[]
  /** These columns are exported, but not printed. For the lines of a pay run, they are columns of the staff records. */
  exportsToo?: string[]
  /** When the user picks a clock punch, its worker gets a line. This field of the punch holds the staff number. */
  linesNameBy?: string
  /** Users can delete stored lines, since these change no stock and pay no debt. */
  storedLinesCanBeDeleted?: boolean
  /** A worker has these shifts if his position names no others. */
  attType?: Doc[]
  /** The first column names no customer, supplier or worker. */
  withoutPartner?: boolean
  /** The field of a pay run with its month. A user who would pay people for the same month twice is asked first. */
  payMonthField?: string
  /** A save should also change the company's balance, but does not yet: `cloud/posting/balances.ts` tells why. */
  movesCash?: boolean
  /** The rights with which a page opens, until it knows those of the user. */
  permission?: Rights
  /** No page uses these last three settings. */
  findType?: 'SeDetail' | 'NoEnd'
  symboColname?: string[]
  helphInfo?: { list: string }
}
