/** The four tabs, and the settings of each page. Pages with a bar of their own do not show the title given here. */
import { unreadMessages } from './common/data/unread.ts'
import { picture } from './common/picture.ts'
import type { PageWindow, Tab } from './kit/pages.ts'

/**
 * Each tab needs two pictures: `work` stands for `work.png` and, while selected, `work1.png`.
 */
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

/**
 * Follows the order of `tabs`: another tab in first place also becomes the page the app starts
 * with.
 */
export const entryPage = tabs[0]!.route

/**
 * Full routes without a leading slash, as in `windows`. A page listed here needs no entry there:
 * the login page has none, and gets a bar of its own without a title from `windowOf`.
 */
export const pagesWithoutSignIn = [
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

/**
 * Pulling down is off unless the second argument turns it on.
 */
const withOwnBar = (title?: string, canBePulledDown = false): PageWindow => ({
  navigationStyle: 'custom',
  enablePullDownRefresh: canBePulledDown,
  navigationBarTitleText: title,
})
const withKitBar = (title: string): PageWindow => ({ navigationBarTitleText: title })

/**
 * An entry here replaces the rules in `windowOf` completely. `pages/tabbar/tabbar-5/List`
 * therefore cannot be pulled down, although its name is in `lists`; without its entry it could be.
 */
const windows: Record<string, PageWindow> = {
  'pages/tabbar/tabbar-1/tabbar-1': withOwnBar('Vesko助理', true),
  'pages/tabbar/tabbar-2/tabbar-2': withOwnBar(undefined, true),
  'pages/tabbar/tabbar-3/tabbar-3': withOwnBar('Vesko助理'),
  'pages/tabbar/tabbar-5/tabbar-5': withOwnBar('Vesko助理'),
  'pages/tabbar/tabbar-4/tabbar-4': withOwnBar('Vesko助理'),
  'pages/tabbar/tabbar-5/List': withOwnBar('Vesko助理'),
  'pages/tabbar/tabbar-2/complain/List': withOwnBar(),
  'pages/tabbar/tabbar-5/resume/List': withOwnBar(),
  'pages/allocation/List': withOwnBar(),
  'pages/tabbar/tabbar-5/register/register': withKitBar('注册'),
  'pages/tabbar/tabbar-5/forget/forget': withKitBar('修改密码'),
  'pages/tabbar/tabbar-5/retrieve/retrieve': withKitBar('账号申诉'),
  'pages/tabbar/tabbar-5/privacy/privacy': withKitBar('隐私政策'),
  'pages/tabbar/tabbar-5/privacy/protocolText': withKitBar('服务协议'),
  'pages/tabbar/tabbar-5/privacy/policyText': withKitBar('隐私条款'),
  'pages/tabbar/tabbar-1/shichang/shichang': withKitBar(''),
  'pages/tabbar/tabbar-1/guanzhu/guanzhu': withKitBar(''),
  'pages/tabbar/tabbar-5/destruction/destruction': withKitBar(''),
  'pages/tabbar/tabbar-5/process/process': withKitBar(''),
  'pages/tabbar/tabbar-5/myvip/myvip': withKitBar(''),
  'pages/helphInfo/helphInfo': withKitBar(''),
  'pages/test/test': withKitBar(''),
  'components/share-master/share-master': withKitBar('websocket'),
}

/**
 * Last parts of routes, compared exactly, whose pages can be pulled down unless they lie directly
 * in a `detail` directory.
 */
const lists = ['List', 'ListAdd', 'ListArr', 'ListWait', 'ListWaitNo', 'ListNoEnd', 'noEndDetail']

/**
 * Looks for the whole route first, then judges by its last part.
 * `pages/tabbar/tabbar-5/group/structure/List` has no entry: the name `List` gives it a bar of its
 * own and pulling down, and `wide` is false. A page named `Table` is wide, but cannot be pulled
 * down.
 */
export function windowOf(route: string): PageWindow {
  const listed = windows[route]
  if (listed) return listed
  const [directory, name] = [route.slice(0, route.lastIndexOf('/')), route.slice(route.lastIndexOf('/') + 1)]
  return { ...withOwnBar(undefined, lists.includes(name) && !directory.endsWith('/detail')), wide: name === 'Table' }
}
