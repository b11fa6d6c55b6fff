/**
 * `da`: the one state of the running app, shared by reference by every page, component and library. Fields that
 * start as an empty text hold a record or a list once loaded; an empty list counts as absent too.
 */
import { reactive } from 'vue'
import type { LogItem } from '#model/chat.ts'
import { firstLines } from '#model/help.ts'
import type { HelpLine } from '#model/help.ts'
import type { Doc } from '#model/request.ts'
import type { RouteEntry } from '../route/build.ts'
import { com } from './com.ts'
import { popupCN } from './popupCN.ts'

/** A message that the back end has not confirmed. */
export interface Unsent {
  /** The friend's id. */
  receiver: string
  /** The same that stands in the chat. */
  item: LogItem
  place: number
  /** It is not tried again by itself. */
  isRefused?: boolean
  /** What it brings lies on this phone so far: a photo as it was taken, or a file that is ready to travel. */
  file?: 'photo' | 'ready' | ''
}

/** What belongs to the active company, and to the user's part in it. */
const ofCompany = () => ({
  gid: '',
  groupInfo: '' as Doc | '',
  /** The user's own staff record in the active company, with its position, wage and shifts. */
  staffData: '' as Doc | '',
  defaultData: {} as Record<string, Doc[]>,
})

/** What belongs to the signed-in user. */
const ofUser = () => ({
  userInfo: {} as Doc,
  /** The signed-in user, who is also the owner of personal rows. */
  uid: '',
  /** When the token was last found good; trusted for 300 s. */
  resTime: 0,
  /** The start-up for this user is done. */
  appOk: false,

  /** The companies he may switch between. */
  groups: [] as Doc[],
  ...ofCompany(),

  // from page to page
  /** A text for the first field of the next new record. */
  byValue: '',
  tempData: '' as any,
  /** Records that the next picker leaves out. */
  ninIdArr: [] as string[],
  mainTable: '' as any,
  mainDetail: '' as any,
  /** The friend whose record a list of cards has opened, by his place among the friends. */
  changeData: { ind: -1 },

  friendList: '' as Doc[] | '',
  /** What he has written and nobody has yet, once it has been asked for. */
  unsent: undefined as Unsent[] | undefined,
  /** How far this device is with them. */
  friendNews: {
    /** It knows of all that has changed until then, */
    since: 0,
    /** and of these later changes, which are its own. */
    own: new Set<number>(),
    /** The last of these since it has asked. */
    done: 0,
    /** The friends to whom a message is being sent, */
    sendingTo: new Set<string>(),
    /** for whom a file is being uploaded, */
    uploadingTo: new Set<string>(),
    /** and for whom that takes long: the messages behind it go first. */
    slowlyTo: new Set<string>(),
    /** What has become of their first load; empty before its end. */
    state: '' as '' | 'there' | 'failed',
  },
})

const start = {
  ...ofUser(),

  // the phone
  /** A page was opened by a share link: nobody needs to be signed in, and nothing can be changed. */
  share: false,
  /** The answer to the agreement: 0 none yet, 1 agreed, 2 refused. */
  policy: 0,
  sysInfo: {} as Record<string, any>,
  networkType: '',
  debugTime: '10160046',

  // navigation
  /** The directory of the page in front, with a slash at both ends. */
  route: '',
  routes: [] as string[],
  /** How to leave a page: a number of pages, or a page to open in its place. */
  back: 1 as number | string,
  pageRout: '' as RouteEntry[] | '',
  checkFuns: '' as Doc[] | '',
  /** Help lines by kind of page, as they were last saved here. */
  helpInfo: { List: firstLines('List') } as Record<string, HelpLine[]>,

  /** 0 while the app itself writes values: change handlers and checks then let everything pass. */
  myif: 1,
  LoadingText: '',

  // messages and sound
  sock: { recID: '', connected: false } as Record<string, any>,
  sockOk: true,
  auto: false,
  bgAudio: null as any,

  // vocabularies
  popupCN,
  options: [{ text: '删除', style: { backgroundColor: '#ff0309' } }],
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

/** Rights belong to one company and one user: nothing of them may outlast a switch. */
export const forgetCompany = () => void Object.assign(da, ofCompany())

export const forgetUser = () => void Object.assign(da, ofUser())
