/** `da`: the state that the whole app shares. Fields that begin as an empty text get a record or a list once loaded. */
import { reactive } from 'vue'
import type { LogItem } from '#model/chat.ts'
import { defaultHelp } from '#model/help.ts'
import type { HelpLine } from '#model/help.ts'
import type { Doc } from '#model/request.ts'
import type { RouteEntry } from '../route/build.ts'
import { com } from './com.ts'
import { popupCN } from './popupCN.ts'

/** A message that the server has not confirmed. */
export interface Unsent {
  /** The friend's id. */
  receiver: string
  /** The message as the chat shows it. */
  item: LogItem
  place: number
  /** The server has refused it: the app does not try again by itself. */
  isRefused?: boolean
  /** Its file lies on this phone: a photo that must still be made smaller, or a file that is ready to be uploaded. */
  file?: 'photo' | 'ready' | ''
}

const ofCompany = () => ({
  gid: '',
  groupInfo: '' as Doc | '',
  /** The user's own staff record in the active company, with its position, wage and shifts. */
  staffData: '' as Doc | '',
  defaultData: {} as Record<string, Doc[]>,
})

const ofUser = () => ({
  userInfo: {} as Doc,
  /** The id of the signed-in user. */
  uid: '',
  /** When the server last accepted the token; it is not asked again for 300 s. */
  resTime: 0,
  /** The app has loaded all that it needs of this user. */
  appOk: false,

  /** The companies he may switch between. */
  groups: [] as Doc[],
  ...ofCompany(),

  // from page to page
  /** A text for the first field of the next new record. */
  byValue: '',
  /** What a page hands to the next one: a line to edit, picked records, or the friend whom a new record is about. */
  tempData: '' as any,
  /** The ids of records that the next picker leaves out. */
  ninIdArr: [] as string[],
  /** While records are picked for a form's lines: the page data of the table they come from, and of the lines. */
  mainTable: '' as any,
  mainDetail: '' as any,
  /** The place in `friendList` of the friend whose record is open. */
  changeData: { ind: -1 },

  friendList: '' as Doc[] | '',
  /** Messages that the user has written and the server has not confirmed; undefined until read from the phone. */
  unsent: undefined as Unsent[] | undefined,
  /** What this phone knows of changes to the friends and their chats. */
  friendNews: {
    /** It has all changes until this time, */
    since: 0,
    /** and these later ones, which it has made itself. */
    own: new Set<number>(),
    /** The last of its own changes since it has asked the server. */
    done: 0,
    /** The friends to whom a message is being sent, */
    sendingTo: new Set<string>(),
    /** for whom a file is being uploaded, */
    uploadingTo: new Set<string>(),
    /** and for whom that takes long: the messages behind it go first. */
    slowlyTo: new Set<string>(),
    /** How the first load has ended; empty while it runs. */
    state: '' as '' | 'there' | 'failed',
  },
})

const start = {
  ...ofUser(),

  // the phone
  /** A visitor has opened a page by a link: he need not sign in, and can change nothing. */
  share: false,
  /** The user's answer to the agreement: 0 none yet, 1 agreed, 2 refused. */
  policy: 0,
  sysInfo: {} as Record<string, any>,
  networkType: '',
  debugTime: '10160046',

  // navigation
  /** The directory of the page in front, with a slash at both ends. */
  route: '',
  routes: [] as string[],
  /** How the page in front is left: back by so many pages, or to the page of this address. */
  back: 1 as number | string,
  pageRout: '' as RouteEntry[] | '',
  checkFuns: '' as Doc[] | '',
  /** The help texts of each kind of page, as this phone has last saved them. */
  helpInfo: { List: defaultHelp('List') } as Record<string, HelpLine[]>,

  /** 0 while the app itself changes values: no checks run then. */
  myif: 1,
  LoadingText: '',

  // messages and sound
  sock: { recID: '', connected: false } as Record<string, any>,
  /** False once the browser has refused to open the message socket. */
  sockOk: true,
  /** On Android, while the app waits to check the message socket again. */
  auto: false,
  bgAudio: null as any,

  // vocabularies
  popupCN,
  /** The button behind a card that the user swipes aside. */
  options: [{ text: '删除', style: { backgroundColor: '#ff0309' } }],
  /** What the poster of a shared page shows, until that page has filled it in. */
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

export const da = reactive(start) as typeof start

/** The rights in one company must not count in the next. */
export const forgetCompany = () => void Object.assign(da, ofCompany())

export const forgetUser = () => void Object.assign(da, ofUser())
