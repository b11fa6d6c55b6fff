/** Calls the server's functions by name, with the signed-in user's token. Uploads go through files.ts. */
import { onlyReads } from '#model/request.ts'
import { emit } from './bus.ts'
import { onServer } from './server.ts'
import { getStorage } from './storage.ts'

export const TOKEN_KEY = 'uni_id_token'
const TIME_OUT = 60_000
/** After a lost request the app asks whether the server is back: soon at first, and then less and less often. */
const FIRST_WAIT = 500
const LONGEST_WAIT = 10_000
/** Once the server has been back for this time, the waits begin with the shortest one again. */
const STABLE = 30_000
const PING_TIME_OUT = 10_000

/** The server refused, or could not be reached (status 0). The message is for the user. */
export class CloudError extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** What the server asks the user about. If he agrees, setSave.ts sends this with the record, as `agreed`. */
    readonly agree?: string[],
  ) {
    super(message)
  }
}

/** The server has refused, and so changed nothing. After any other failure it may have stored the change. */
export const isRefused = (status: number) => status >= 400 && status < 500

let share = ''

/** From now on, every call names the share link by which a visitor came. An empty text ends that. */
export const setShare = (id: string) => {
  share = id
}

/** Whether this user is signed in. A token begins with its user's id, so the app knows before the server answers. */
export const isSignInOf = (uid: string) => String(getStorage(TOKEN_KEY) ?? '').startsWith(`${uid}.`)

export function identityHeaders(): Record<string, string> {
  const token = getStorage(TOKEN_KEY)
  return {
    ...(token ? { authorization: `Bearer ${token}` } : {}),
    ...(share ? { 'x-share': encodeURIComponent(share) } : {}),
  }
}

/** Calls a function of the server. If the call gets lost, the app sends it again, unless a repetition could do harm. */
export async function call<Reply = any>(
  name: string,
  payload: unknown = {},
  { isRepeatable = onlyReads(payload) } = {},
): Promise<Reply> {
  const [response, reply] = await sendRequest(`/fn/${encodeURIComponent(name)}`, postRequest(payload), isRepeatable)
  if (response.status === 401) emit('signedOut')
  if (!response.ok) throw new CloudError(reply?.msg ?? '操作失败', response.status, reply?.agree)
  return reply
}

/** `address` is a web address, or a path on our own server. The `…AsUser` functions add the user's token. */
export const read = <Reply = any>(address: string) => fetchReply<Reply>(address)
export const readAsUser = <Reply = any>(address: string) => fetchReply<Reply>(address, { headers: identityHeaders() })
export const sendAsUser = <Reply = any>(address: string, content: unknown) =>
  fetchReply<Reply>(address, postRequest(content))

async function fetchReply<Reply>(address: string, request?: RequestInit): Promise<Reply> {
  const [response, reply] = await sendRequest(address, request)
  if (!response.ok) throw new CloudError('加载失败！', response.status)
  return reply
}

const postRequest = (content: unknown): RequestInit => ({
  method: 'POST',
  headers: { 'content-type': 'application/json', ...identityHeaders() },
  body: JSON.stringify(content),
})

async function sendRequest(address: string, request: RequestInit = {}, isRepeatable = false): Promise<[Response, any]> {
  try {
    const response = await fetch(onServer(address), { ...request, signal: AbortSignal.timeout(TIME_OUT) })
    // fails if the answer is a web page: from a hotel's network, or from a proxy whose server is down
    const reply = await response.json()
    // the server says that it cannot answer now, for example while its database restarts
    if (response.status > 499) noteServerLost()
    return [response, reply]
  } catch (error: any) {
    if (isRepeatable && error?.name !== 'TimeoutError') return sendRequest(address, request)
    noteServerLost()
    throw new CloudError(error?.name === 'TimeoutError' ? '连接超时' : '连接失败，请检查网络！', 0)
  }
}

let losses = 0

export function noteServerLost() {
  losses += 1
  void whenServerIsBack()
}

/** Does work that needs the server. If no answer comes, the work is done again as soon as the server is back. */
export async function repeatUntilAnswered<Result>(work: () => Promise<Result>): Promise<Result> {
  for (;;) {
    const lossesBefore = losses
    try {
      return await work()
    } catch (reason) {
      // the server has answered: the work itself has failed
      if (losses === lossesBefore) throw reason
      await whenServerIsBack()
    }
  }
}

let serverBack: Promise<void> | undefined

/** When the server is back, the event `serverIsBack` tells all pages, which may repeat what has failed. */
function whenServerIsBack(): Promise<void> {
  serverBack ??= waitForServer().then(() => {
    serverBack = undefined
    emit('serverIsBack')
  })
  return serverBack
}

let nextWait = FIRST_WAIT
let backSince = -Infinity

async function waitForServer() {
  if (performance.now() - backSince > STABLE) nextWait = FIRST_WAIT
  do {
    await pause(nextWait)
    nextWait = Math.min(nextWait * 1.5, LONGEST_WAIT)
  } while (!(await isServerReachable()))
  backSince = performance.now()
}

/** Ends early if the phone reports that it has a network again. */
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
  const options: RequestInit = { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(PING_TIME_OUT) }
  return Boolean((await fetch(onServer('/'), options).catch(() => undefined))?.ok)
}
