/** `da`: the state that the whole app shares. Fields such as `friendList` are empty texts until they are loaded. */
import { reactive } from 'vue'
import type { LogItem } from '#model/chat.ts'
import { defaultHelp } from '#model/help.ts'
import type { HelpLine } from '#model/help.ts'
import type { Doc } from '#model/request.ts'
import type { RouteEntry } from '../route/build.ts'
import { com } from './com.ts'
import { popupCN } from './popupCN.ts'

export interface Unsent {
  receiver: string
  item: LogItem
  place: number
  /** The server has refused the message, so the app does not try again by itself. */
  isRefused?: boolean
  /** The file is still on this phone: a photo to be made smaller, or a file ready to be uploaded. */
  file?: 'photo' | 'ready' | ''
}

const companyState = () => ({
  gid: '',
  groupInfo: '' as Doc | '',
  /** The staff record of the user in this company, with position, wage and shifts. */
  staffData: '' as Doc | '',
  defaultData: {} as Record<string, Doc[]>,
})

const userState = () => ({
  userInfo: {} as Doc,
  uid: '',
  /** When the server last accepted the token, which the app then trusts for 300 s. */
  resTime: 0,
  /** The user's companies are loaded; his friends may not be. */
  appOk: false,

  /** The companies between which the user may switch. */
  groups: [] as Doc[],
  ...companyState(),

  /** A text for the first field of the next new record. */
  byValue: '',
  /** Data that a page hands to the next one: a line to edit, picked records, or the friend for a new record. */
  tempData: '' as any,
  /** Records that the next list for picking leaves out. */
  ninIdArr: [] as string[],
  /** The page data of the table from which the user picks records for a form's lines, such as goods for a delivery. */
  mainTable: '' as any,
  /** The page data of the table that stores those lines. */
  mainDetail: '' as any,
  /** The place in `friendList` of the friend whose remark the user changes. No page sets it yet. */
  changeData: { ind: -1 },

  friendList: '' as Doc[] | '',
  /** Messages that the server has not confirmed. Undefined until they are read from the phone. */
  unsent: undefined as Unsent[] | undefined,
  /** The state of loading friends and sending messages. When the user signs out, a new object replaces this one. */
  friendNews: {
    /** The phone has all changes until this time. */
    since: 0,
    /** The times of later changes that this phone has made itself. */
    ownChanges: new Set<number>(),
    /** The latest change that this phone has made since it last asked the server for changes. */
    lastOwnChange: 0,
    sendingTo: new Set<string>(),
    uploadingTo: new Set<string>(),
    /** Friends for whom a file takes long to upload. Later texts to them do not wait for the file. */
    slowlyTo: new Set<string>(),
    /** The result of the first load, empty while it runs. */
    state: '' as '' | 'there' | 'failed',
  },
})

const initialState = {
  ...userState(),

  /** A visitor has opened a page by a link. He need not sign in, and cannot change anything. */
  share: false,
  /** The user's answer to the agreement: 0 none yet, 1 agreed, 2 refused. */
  policy: 0,
  sysInfo: {} as Record<string, any>,
  networkType: '',
  /** The update page shows this code. */
  debugTime: '10160046',

  /** The directory of the current page, with a slash at both ends. */
  route: '',
  routes: [] as string[],
  /** The back button goes back by this number of pages, or to the page with this address. */
  back: 1 as number | string,
  pageRout: '' as RouteEntry[] | '',
  checkFuns: '' as Doc[] | '',
  /** The help texts that the user last saved for each kind of page, such as "List". */
  helpInfo: { List: defaultHelp('List') } as Record<string, HelpLine[]>,

  /** 0 while a form is being stored, so that it runs no checks. */
  myif: 1,
  LoadingText: '',

  sock: { recID: '', connected: false } as Record<string, any>,
  /** False once the browser has refused to open the message socket. */
  sockOk: true,
  /** On Android: `keep-alive.ts` is about to check the message socket, so that nothing else needs to. */
  auto: false,
  bgAudio: null as any,

  popupCN,
  /** The button behind a card that the user swipes aside. */
  options: [{ text: '删除', style: { backgroundColor: '#ff0309' } }],
  /** The words and pictures on the poster of shared records, set anew whenever the user shares some. */
  placard: {
    backgroundImage: '',
    headerText: '默认值',
    partText: '  当你看到这条消息，说明你没有在分享页面配置 “placard”，这是默认消息。',
    nickName: '晴川暮雪',
    userName: '13800000000',
    groupName: 'Vesko信息技术有限公司',
    codeUrl: '',
    headImage: '/static/ZORIVED.jpg',
  } as Record<string, string>,
  com: com as any,
}

export const da = reactive(initialState) as typeof initialState

/** The rights in one company must not count in the next. */
export const forgetCompany = () => void Object.assign(da, companyState())

export const forgetUser = () => void Object.assign(da, userState())
