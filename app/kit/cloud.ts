/** Calls the back end's functions by name, with the signed-in user's token. */
import { onlyAsks } from '#model/request.ts'
import { emit } from './bus.ts'
import { onServer } from './server.ts'
import { getStorage } from './storage.ts'

export const TOKEN_KEY = 'uni_id_token'
const TIME_OUT = 60_000
/** A lost back end is looked for soon, since it may only have been one request, and then ever more seldom … */
const SOON = 500
const SELDOM = 10_000
/** … until nothing was lost for so long. */
const FORGOTTEN = 30_000
/** Whoever answers does so in less. */
const SILENCE = 10_000

/** The back end refused or could not be reached; the message is for people. */
export class CloudError extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** Where the refusal is a question: what the same request has to name once the user has agreed. */
    readonly agree?: string[],
  ) {
    super(message)
  }
}

/** Whether the back end has said that it does nothing. After any other failure nobody knows what became of it. */
export const isRefused = (status: number) => status >= 400 && status < 500

let share = ''

/** From now on calls also name the share link by which a visitor came; empty text ends it. */
export const setShare = (id: string) => {
  share = id
}

/** Whether the sign-in that the phone keeps is this user's, without asking: a token begins with its account's id. */
export const isSignInOf = (uid: string) => String(getStorage(TOKEN_KEY) ?? '').startsWith(`${uid}.`)

/** What every request carries to say on whose behalf it comes. */
export function identity(): Record<string, string> {
  const token = getStorage(TOKEN_KEY)
  return {
    ...(token ? { authorization: `Bearer ${token}` } : {}),
    ...(share ? { 'x-share': encodeURIComponent(share) } : {}),
  }
}

/** `again`: nothing more comes of it where it arrives twice. */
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

/** What an ordinary web address answers, and what it answers the user; a path is one of the server's. */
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

/** A single request gets lost now and then, and nobody need hear of it where it can be sent `again`. */
async function exchange(address: string, request: RequestInit = {}, again = false): Promise<[Response, any]> {
  try {
    const response = await fetch(onServer(address), { ...request, signal: AbortSignal.timeout(TIME_OUT) })
    // a proxy in front of a back end that is down, or the sign-in page of a hotel's network, answers something else
    const reply = await response.json()
    // it is there, and says that it cannot: its database is starting anew
    if (response.status > 499) noteLoss()
    return [response, reply]
  } catch (error: any) {
    if (again && error?.name !== 'TimeoutError') return exchange(address, request)
    noteLoss()
    throw new CloudError(error?.name === 'TimeoutError' ? '连接超时' : '连接失败，请检查网络！', 0)
  }
}

let losses = 0

/** Something was asked for, and nobody could give it. */
export function noteLoss() {
  losses += 1
  void inReach()
}

/** Does something that needs the back end; where that cannot be reached, again and again until it can. */
export async function untilReached<Result>(work: () => Promise<Result>): Promise<Result> {
  for (;;) {
    const before = losses
    try {
      return await work()
    } catch (reason) {
      // what else was asked for meanwhile may have been answered
      if (losses === before) throw reason
      await inReach()
    }
  }
}

let back: Promise<void> | undefined

/** Resolves once a lost back end is there again. Whatever has failed meanwhile hears `inReach`, and may try again. */
function inReach(): Promise<void> {
  back ??= look().then(() => {
    back = undefined
    emit('inReach')
  })
  return back
}

let wait = SOON
let found = -Infinity

async function look() {
  if (performance.now() - found > FORGOTTEN) wait = SOON
  do {
    await pause(wait)
    wait = Math.min(wait * 1.5, SELDOM)
  } while (!(await isInReach()))
  found = performance.now()
}

/** Shorter when the phone says that it has a network again. */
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

export async function isInReach(): Promise<boolean> {
  const question: RequestInit = { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(SILENCE) }
  return Boolean((await fetch(onServer('/'), question).catch(() => undefined))?.ok)
}
