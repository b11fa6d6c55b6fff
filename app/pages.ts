/** The four tabs; and for each page its bar, and whether the user can pull it down to reload it. */
import { unreadMessages } from './common/data/unread.ts'
import { picture } from './common/picture.ts'
import type { PageWindow, Tab } from './kit/pages.ts'

const tab = (route: string, label: string, name: string): Tab => ({
  route,
  label,
  icon: picture(`${name}.png`),
  selectedIcon: picture(`${name}1.png`),
})

export const tabs: Tab[] = [
  tab('pages/tabbar/tabbar-1/tabbar-1', 'VZ', 'shouye'),
  { ...tab('pages/tabbar/tabbar-2/tabbar-2', '消息', 'xiaoxi'), count: unreadMessages },
  tab('pages/tabbar/tabbar-3/tabbar-3', '工作台', 'work'),
  tab('pages/tabbar/tabbar-5/tabbar-5', '我的', 'wode'),
]

export const entryPage = tabs[0]!.route

/** Pages that open without a sign-in. */
export const openPages = [
  'pages/tabbar/tabbar-5/login/login',
  'pages/tabbar/tabbar-5/register/register',
  'pages/tabbar/tabbar-5/forget/forget',
  'pages/tabbar/tabbar-5/retrieve/retrieve',
  'pages/tabbar/tabbar-5/privacy/privacy',
  'pages/tabbar/tabbar-5/privacy/policy',
  'pages/tabbar/tabbar-5/privacy/protocol',
  'pages/tabbar/tabbar-5/privacy/policyText',
  'pages/tabbar/tabbar-5/privacy/protocolText',
]

/** A page that draws its own bar. `pull`: the user can pull it down to reload it. */
const own = (title?: string, pull = false): PageWindow => ({
  navigationStyle: 'custom',
  enablePullDownRefresh: pull,
  navigationBarTitleText: title,
})
/** A page under the kit's own bar. */
const titled = (title: string): PageWindow => ({ navigationBarTitleText: title })

const windows: Record<string, PageWindow> = {
  'pages/tabbar/tabbar-1/tabbar-1': own('Vesko助理', true),
  'pages/tabbar/tabbar-2/tabbar-2': own(undefined, true),
  'pages/tabbar/tabbar-3/tabbar-3': own('Vesko助理'),
  'pages/tabbar/tabbar-5/tabbar-5': own('Vesko助理'),
  'pages/tabbar/tabbar-4/tabbar-4': own('Vesko助理'),
  'pages/tabbar/tabbar-5/List': own('Vesko助理'),
  'pages/tabbar/tabbar-2/complain/List': own(),
  'pages/tabbar/tabbar-5/resume/List': own(),
  'pages/allocation/List': own(),
  'pages/tabbar/tabbar-5/register/register': titled('注册'),
  'pages/tabbar/tabbar-5/forget/forget': titled('修改密码'),
  'pages/tabbar/tabbar-5/retrieve/retrieve': titled('账号申诉'),
  'pages/tabbar/tabbar-5/privacy/privacy': titled('隐私政策'),
  'pages/tabbar/tabbar-5/privacy/protocolText': titled('服务协议'),
  'pages/tabbar/tabbar-5/privacy/policyText': titled('隐私条款'),
  'pages/tabbar/tabbar-1/shichang/shichang': titled(''),
  'pages/tabbar/tabbar-1/guanzhu/guanzhu': titled(''),
  'pages/tabbar/tabbar-5/destruction/destruction': titled(''),
  'pages/tabbar/tabbar-5/process/process': titled(''),
  'pages/tabbar/tabbar-5/myvip/myvip': titled(''),
  'pages/helphInfo/helphInfo': titled(''),
  'pages/test/test': titled(''),
  'components/share-master/share-master': titled('websocket'),
}

const lists = ['List', 'ListAdd', 'ListArr', 'ListWait', 'ListWaitNo', 'ListNoEnd', 'noEndDetail']

/** Most pages draw their own bar. Lists reload when the user pulls them down, but not the lines of a record. */
export function windowOf(route: string): PageWindow {
  const known = windows[route]
  if (known) return known
  const [directory, name] = [route.slice(0, route.lastIndexOf('/')), route.slice(route.lastIndexOf('/') + 1)]
  return { ...own(undefined, lists.includes(name) && !directory.endsWith('/detail')), wide: name === 'Table' }
}
