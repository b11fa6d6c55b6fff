/** The page list, the bar and pull-down settings of each page, and the four tabs. */
import type { PageWindow, Tab } from './kit/pages.ts'

const GROUP = 'pages/tabbar/tabbar-5/group'

const directories: [directory: string, ...names: string[]][] = [
  ['pages/tabbar/tabbar-1', 'tabbar-1'],
  ['pages/tabbar/tabbar-3', 'tabbar-3'],
  ['pages/tabbar/tabbar-2', 'tabbar-2', 'Edit', 'List', 'ListAdd', 'Table'],
  ['pages/tabbar/tabbar-4', 'tabbar-4'],
  ['pages/tabbar/tabbar-5', 'tabbar-5', 'List', 'Edit', 'gear'],
  ['pages/tabbar/tabbar-1/shichang', 'shichang'],
  ['pages/tabbar/tabbar-1/guanzhu', 'guanzhu'],
  ['pages/tabbar/tabbar-2/search', 'search'],
  ['pages/tabbar/tabbar-2/chat', 'chat'],
  ['pages/tabbar/tabbar-2/complain', 'Edit', 'List'],
  ['pages/tabbar/tabbar-5/login', 'login'],
  ['pages/tabbar/tabbar-5/register', 'register'],
  ['pages/tabbar/tabbar-5/forget', 'forget'],
  ['pages/tabbar/tabbar-5/retrieve', 'retrieve'],
  ['pages/tabbar/tabbar-5/address', 'Edit', 'List', 'Table'],
  ['pages/tabbar/tabbar-5/feedBack', 'feedBack', 'List'],
  ['pages/tabbar/tabbar-5/destruction', 'destruction'],
  ['pages/tabbar/tabbar-5/resume', 'List', 'Edit'],
  [GROUP, 'List', 'Edit', 'menu'],
  [`${GROUP}/groupBook`, 'Edit', 'List', 'Table'],
  [`${GROUP}/stock`, 'Edit', 'List', 'Table'],
  [`${GROUP}/structure`, 'Edit', 'List', 'Table'],
  [`${GROUP}/personnel`, 'menu'],
  [`${GROUP}/personnel/position`, 'Edit', 'List', 'ListArr', 'Table'],
  [`${GROUP}/personnel/staff`, 'Edit', 'List', 'Table'],
  [`${GROUP}/personnel/attendance`, 'menu', 'Table', 'Edit', 'List', 'ListWait'],
  [`${GROUP}/personnel/audit`, 'Edit', 'List', 'ListWaitNo'],
  [`${GROUP}/personnel/holiday`, 'Edit', 'List'],
  [`${GROUP}/personnel/attendance/detail`, 'List', 'Edit', 'EditLiberty'],
  [`${GROUP}/personnel/attendance/attData`, 'Edit', 'List'],
  [`${GROUP}/personnel/attendance/attClass`, 'Edit', 'List'],
  [`${GROUP}/personnel/wage`, 'Edit', 'List', 'ListArr'],
  [`${GROUP}/personnel/otherWage`, 'Edit', 'List'],
  [`${GROUP}/finance`, 'menu'],
  [`${GROUP}/finance/declareMoney`, 'Edit', 'List'],
  [`${GROUP}/finance/declareMoney/detail`, 'Edit', 'EditLiberty', 'List'],
  [`${GROUP}/finance/inMoney`, 'Edit', 'List', 'noEndDetail', 'ListNoEnd', 'Table'],
  [`${GROUP}/finance/inMoney/detail`, 'Edit', 'EditLiberty', 'List'],
  [`${GROUP}/finance/lendMoney`, 'Edit', 'List'],
  [`${GROUP}/finance/outMoney`, 'Edit', 'List', 'noEndDetail', 'ListNoEnd', 'Table'],
  [`${GROUP}/finance/outMoney/detail`, 'Edit', 'EditLiberty', 'List'],
  [`${GROUP}/finance/salary`, 'Edit', 'List', 'ListWait'],
  [`${GROUP}/finance/salary/detail`, 'Edit', 'EditLiberty', 'List'],
  [`${GROUP}/production`, 'menu'],
  ['pages/tabbar/tabbar-5/process', 'process'],
  [`${GROUP}/production/product`, 'Edit', 'List'],
  [`${GROUP}/production/takeStock`, 'Edit', 'List', 'Table'],
  [`${GROUP}/production/inProduct`, 'Edit', 'List'],
  [`${GROUP}/production/inProduct/detail`, 'Edit', 'EditLiberty', 'List'],
  [`${GROUP}/production/outProduct`, 'Edit', 'List'],
  [`${GROUP}/production/outProduct/detail`, 'Edit', 'EditLiberty', 'List'],
  [`${GROUP}/production/work`, 'Edit', 'List', 'ListWait', 'Table'],
  [`${GROUP}/production/work/detail`, 'List', 'Edit', 'EditLiberty'],
  ['pages/tabbar/tabbar-5/vesko', 'vesko'],
  ['pages/tabbar/tabbar-5/update', 'update'],
  ['pages/tabbar/tabbar-5/myvip', 'myvip'],
  ['components/share-master', 'share-master'],
  ['pages/edition', 'Edit', 'List'],
  ['pages/tabbar/tabbar-5/privacy', 'privacy', 'protocolText', 'policyText', 'protocol', 'policy'],
  ['pages/color', 'Edit', 'List', 'Table'],
  ['pages/allocation', 'List', 'Edit'],
  ['pages/helphInfo', 'helphInfo'],
]

/** Every page by its path, without a leading slash; the first one is the entry page. */
export const pageList = directories.flatMap(([directory, ...names]) => names.map((name) => `${directory}/${name}`))

export const entryPage = pageList[0]!

const tab = (route: string, label: string, picture: string): Tab => ({
  route,
  label,
  icon: `/${picture}.png`,
  selectedIcon: `/${picture}1.png`,
})

export const tabs: Tab[] = [
  tab('pages/tabbar/tabbar-1/tabbar-1', 'VZ', 'shouye'),
  tab('pages/tabbar/tabbar-2/tabbar-2', '消息', 'xiaoxi'),
  tab('pages/tabbar/tabbar-3/tabbar-3', '工作台', 'work'),
  tab('pages/tabbar/tabbar-5/tabbar-5', '我的', 'wode'),
]

/** Pages that work for somebody who is not signed in. */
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
  'components/share-master/share-master': titled('websocket'),
}

const lists = ['List', 'ListAdd', 'ListArr', 'ListWait', 'ListWaitNo', 'ListNoEnd', 'noEndDetail']

/** Pages draw their own bar unless the table above says otherwise; lists, but not those of lines, reload by pulling. */
export function windowOf(route: string): PageWindow {
  const known = windows[route]
  if (known) return known
  const [directory, name] = [route.slice(0, route.lastIndexOf('/')), route.slice(route.lastIndexOf('/') + 1)]
  return own(undefined, lists.includes(name) && !directory.endsWith('/detail'))
}
