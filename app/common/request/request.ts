/** Checks the sign-in, opens pages, and sends most requests. `setSave.ts` saves forms, and `sheetRows.ts` sheets. */
import {
  isEmptyFilter,
  NOT_STORED,
  type Datar,
  type Doc,
  type ZsgcData,
  type ZsgcResult,
  type ZuvEvt,
} from '#model/request.ts'
import { now } from '#model/clock.ts'
import { emit } from '#app/kit/bus.ts'
import { call, TOKEN_KEY } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import { whenNothingLoads, navigateTo, redirectTo, restart, switchTab, topPage } from '#app/kit/pages.ts'
import { parseAddress, writeAddress } from '#app/kit/address.ts'
import { pageAddress } from '#app/kit/screen.ts'
import { getStorage } from '#app/kit/storage.ts'
import { askTwice } from '#app/kit/ask-twice.ts'
import { pagesWithoutSignIn } from '#app/pages.ts'
import { da } from '#app/common/data/da.ts'
import { failureOf, MAYBE_DELETED, MAYBE_STORED, NOTHING_TO_TELL } from './failure.ts'

/** When the server has accepted the token, the app does not ask again for five minutes. */
const TRUSTED_FOR = 300_000
const NO_NETWORK = '连接失败，请检查网络！'
export const LOGIN = '/pages/tabbar/tabbar-5/login/login'

let checking: Promise<boolean | undefined> | undefined
/** The token that the server accepted last. After a sign-out in another window, `token()` no longer returns it. */
let trustedToken: unknown
let sentToLogin = false

const token = () => getStorage(TOKEN_KEY)

/** Whether the user is signed in, or need not be. Requests at the same moment share one check. */
export async function request(quiet = false): Promise<boolean> {
  if (now() - da.resTime < TRUSTED_FOR && token() === trustedToken) return true
  // most visitors of a shared page have no account
  if (da.share && !token()) return true
  checking ??= checkToken().finally(() => (checking = undefined))
  const isSignedIn = await checking
  if (isSignedIn === undefined && !quiet) toast(NO_NETWORK)
  return isSignedIn === true
}

async function checkToken(): Promise<boolean | undefined> {
  const askedToken = token()
  const check = () => call('user-center', { action: 'checkToken' })
  const reply = askedToken ? await askTwice(check).catch(() => undefined) : { code: -1 }
  // another user has signed in meanwhile: the answer is not about him
  if (token() !== askedToken) return checkToken()
  if (String(reply?.code) === '0') return acceptUser(reply.userInfo, askedToken)
  if (da.share) return true
  if (!reply) return undefined
  askToSignIn(askedToken)
  return false
}

/** Another user has signed in, in another window: the pages of the old one must close. */
function restartIfOtherUser(user: Doc): boolean {
  const isOther = da.uid !== '' && da.uid !== user._id
  if (isOther) restart()
  return isOther
}

function acceptUser(user: Doc, askedToken: unknown): boolean {
  if (restartIfOtherUser(user)) return false
  trustedToken = askedToken
  da.uid = user._id
  da.userInfo = user
  da.resTime = now()
  emit('userInfo', da.userInfo)
  return true
}

/** Opens one sign-in page, however many requests fail. What the user has typed on the page in front stays there. */
function askToSignIn(refusedToken: unknown) {
  // at the start there may be no page yet
  const pageInFront = topPage() ?? parseAddress(pageAddress())
  if (sentToLogin || pagesWithoutSignIn.includes(pageInFront.route)) return
  sentToLogin = true
  toast('请先登陆!!!')
  const openSignIn = () => {
    sentToLogin = false
    const top = topPage()
    if (!top || pagesWithoutSignIn.includes(top.route) || token() !== refusedToken) return
    void (da.uid ? navigateTo : redirectTo)(loginFor(writeAddress(top)))
  }
  later(2000, () => void whenNothingLoads(openSignIn))
}

const loginFor = (url: string) => `${LOGIN}?backurl=${encodeURIComponent(url)}`

const navigations: Record<number, (url: string) => Promise<unknown>> = { 1: navigateTo, 2: switchTab, 3: redirectTo }

/** Opens a page on top (1), as a tab (2) or in place of the one in front (3), after a sign-in if the page needs one. */
export const href = (url: string, kind = 1, isOpen = Boolean(token())): Promise<unknown> | undefined =>
  isOpen || pagesWithoutSignIn.includes(parseAddress(url).route)
    ? navigations[kind || 1]?.(url)
    : redirectTo(loginFor(url))

/** After these requests the caller gets the whole reply, with its ids and counts, even if he gives a `list`. */
const shapedAsData = ['XiuGai', 'TianJia', 'ShanChu', 'ChaXunCount']

/**
 * Sends a request. A query whose envelope has `list` returns its rows, or false when there are none; everything else
 * returns the reply's data. A failure throws `NOTHING_TO_TELL`, since this function shows the message itself.
 */
export async function zuvData(envelope: ZuvEvt, label = '', withoutSignIn = false): Promise<any> {
  const { datar, quiet, typed = false, again } = envelope
  if (!withoutSignIn && !(await request(quiet))) {
    if (typed) toast(NOT_STORED)
    throw NOTHING_TO_TELL
  }
  if (datar.M_action === 'ShanChu' && isEmptyFilter(datar.matchObj)) throw NOTHING_TO_TELL
  const { uid } = da
  const ask = () => call<ZsgcResult>('ZSGC', datar)
  let reply: ZsgcResult
  try {
    reply = await (again ? askTwice(ask) : ask())
  } catch (error: any) {
    envelope.isLoad = 'noMore'
    console.error(label || datar.tbname, datar.M_action, error.message)
    const maybeDone = typed ? MAYBE_STORED : datar.M_action === 'ShanChu' ? MAYBE_DELETED : ''
    if (!quiet) toast(failureOf(datar.tbname, error, maybeDone))
    throw NOTHING_TO_TELL
  }
  // another user has signed in meanwhile, and must not see this
  if (uid && uid !== da.uid) throw NOTHING_TO_TELL
  if (String(reply.code) !== '200') console.warn(label || datar.tbname, reply.code, reply.msg)
  const rows = reply.data?.data
  if (shapedAsData.includes(datar.M_action) || !envelope.list || !rows) return reply.data
  envelope.isLoad = rows.length ? 'more' : 'noMore'
  return rows.length ? rows : false
}

/** The rows of a query, if any. `quiet`: the user hears of no failure. `again`: a lost request is sent once more. */
export const rowsOf = async (
  datar: Partial<Datar> & { tbname: string },
  { quiet = false, again = false }: Pick<ZuvEvt, 'quiet' | 'again'> = {},
): Promise<Doc[]> =>
  (await zuvData({
    datar: { M_action: 'ChaXun', page: 1, pageSize: 500, ...datar },
    list: [],
    isLoad: 'loading',
    quiet,
    again,
  })) || []

/** Sends a request without checking the sign-in, for `msg-master.vue`, which no page shows yet. */
export async function setOldData1(envelope?: ZuvEvt, label = ''): Promise<ZsgcData | false | undefined> {
  if (da.networkType === 'none') {
    toast(NO_NETWORK)
    return false
  }
  if (!envelope) return false
  try {
    return (await call<ZsgcResult>('ZSGC', envelope.datar)).data
  } catch (error) {
    console.error(label, error)
    toast('加载失败！')
    throw NOTHING_TO_TELL
  }
}
