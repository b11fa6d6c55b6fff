/** Calls the server's functions by name, with the signed-in user's token. */
import { onlyAsks } from '#model/request.ts'
import { emit } from './bus.ts'
import { onServer } from './server.ts'
import { getStorage } from './storage.ts'

export const TOKEN_KEY = 'uni_id_token'
const TIME_OUT = 60_000
/** After a lost request the app asks whether the server is there: soon at first, and then less and less often. */
const FIRST_WAIT = 500
const LONGEST_WAIT = 10_000
/** If the next request gets lost sooner than this after the server was back, the waits go on growing. */
const FORGOTTEN = 30_000
/** How long the app waits for the answer to that question. */
const SILENCE = 10_000

/** The server refused, or could not be reached (then the status is 0). The message is for the user. */
export class CloudError extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** The server wants the user's consent: if he agrees, the app sends the request again with these as `agreed`. */
    readonly agree?: string[],
  ) {
    super(message)
  }
}

/** Whether the server has refused, and so changed nothing. After any other failure it may have stored the change. */
export const isRefused = (status: number) => status >= 400 && status < 500

let share = ''

/** A visitor who came by a share link names it in every call from now on; empty text ends that. */
export const setShare = (id: string) => {
  share = id
}

/** Whether this phone is signed in as this user. The server need not be asked: a token begins with its account's id. */
export const isSignInOf = (uid: string) => String(getStorage(TOKEN_KEY) ?? '').startsWith(`${uid}.`)

/** The headers that say for whom a request speaks. */
export function identity(): Record<string, string> {
  const token = getStorage(TOKEN_KEY)
  return {
    ...(token ? { authorization: `Bearer ${token}` } : {}),
    ...(share ? { 'x-share': encodeURIComponent(share) } : {}),
  }
}

/** Calls a function of the server. `again`: the call does no harm twice, and is repeated if it gets lost. */
export async function call<Reply = any>(
  name: string,
  payload: unknown = {},
  again = onlyAsks(payload),
): Promise<Reply> {
  const [response, reply] = await exchange(`/fn/${encodeURIComponent(name)}`, posted(payload), again)
  if (response.status === 401) emit('signedOut')
  if (!response.ok) throw new CloudError(reply?.msg ?? '操作失败', response.status, reply?.agree)
  return reply
}

/** Reads any web address, as a stranger or as the signed-in user. A path is one of our own server's. */
export const read = <Reply = any>(address: string) => plainly<Reply>(address)
export const readAsUser = <Reply = any>(address: string) => plainly<Reply>(address, { headers: identity() })
export const sendAsUser = <Reply = any>(address: string, content: unknown) => plainly<Reply>(address, posted(content))

async function plainly<Reply>(address: string, request?: RequestInit): Promise<Reply> {
  const [response, reply] = await exchange(address, request)
  if (!response.ok) throw new CloudError('加载失败！', response.status)
  return reply
}

const posted = (content: unknown): RequestInit => ({
  method: 'POST',
  headers: { 'content-type': 'application/json', ...identity() },
  body: JSON.stringify(content),
})

/** Sends a request and reads the reply. With `again` a lost one is sent once more before the user hears of it. */
async function exchange(address: string, request: RequestInit = {}, again = false): Promise<[Response, any]> {
  try {
    const response = await fetch(onServer(address), { ...request, signal: AbortSignal.timeout(TIME_OUT) })
    // fails if the answer is a web page: that of a proxy whose server is down, or of a hotel's network
    const reply = await response.json()
    // the server says that it cannot answer now, for example while its database restarts
    if (response.status > 499) noteServerLost()
    return [response, reply]
  } catch (error: any) {
    if (again && error?.name !== 'TimeoutError') return exchange(address, request)
    noteServerLost()
    throw new CloudError(error?.name === 'TimeoutError' ? '连接超时' : '连接失败，请检查网络！', 0)
  }
}

let losses = 0

/** The server did not answer, or could not do what it was asked: the app now looks until it is back. */
export function noteServerLost() {
  losses += 1
  void inReach()
}

/** Does work that needs the server. If the server is lost meanwhile, the work is done again as soon as it is back. */
export async function repeatUntilAnswered<Result>(work: () => Promise<Result>): Promise<Result> {
  for (;;) {
    const before = losses
    try {
      return await work()
    } catch (reason) {
      // the server was there: the work itself has failed
      if (losses === before) throw reason
      await inReach()
    }
  }
}

let back: Promise<void> | undefined

/** Resolves once the server is back. The event `inReach` then tells all pages, which may repeat what has failed. */
function inReach(): Promise<void> {
  back ??= look().then(() => {
    back = undefined
    emit('inReach')
  })
  return back
}

let wait = FIRST_WAIT
let found = -Infinity

async function look() {
  if (performance.now() - found > FORGOTTEN) wait = FIRST_WAIT
  do {
    await pause(wait)
    wait = Math.min(wait * 1.5, LONGEST_WAIT)
  } while (!(await isServerReachable()))
  found = performance.now()
}

/** Ends early if the phone says that it has a network again. */
const pause = (ms: number) =>
  new Promise<void>((resolve) => {
    const timer = setTimeout(over, ms)
    globalThis.addEventListener?.('online', over)
    function over() {
      clearTimeout(timer)
      globalThis.removeEventListener?.('online', over)
      resolve()
    }
  })

export async function isServerReachable(): Promise<boolean> {
  const options: RequestInit = { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(SILENCE) }
  return Boolean((await fetch(onServer('/'), options).catch(() => undefined))?.ok)
}
