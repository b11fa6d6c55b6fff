/** By this connection the phone learns that there are new messages, and tells a PC of new print orders. */
import { BEHIND_ADDRESS, BELOW_PORTS, CHATS, GONE, PING, MESSAGE_ARRIVED } from '#model/socket.ts'
import { isBlocked } from '#model/chat.ts'
import { now } from '#model/clock.ts'
import { emit, on } from '#app/kit/bus.ts'
import { repeatUntilAnswered } from '#app/kit/cloud.ts'
import { later, pause } from '#app/kit/life.ts'
import { connect } from '#app/kit/socket.ts'
import type { Socket } from '#app/kit/socket.ts'
import { da } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import { sendUnsent } from './chat.ts'
import { fetchChange, receive, removeHere } from './friends.ts'
import { askServer, isFinal, retryNow, waitForServer } from './retry.ts'
import { NOTHING_TO_TELL } from '#app/common/request/failure.ts'
import { getNetwork } from '#app/common/request/phone.ts'
import { request } from '#app/common/request/request.ts'
import { Audio } from './sounds.ts'

/** The pause before a lost connection is opened again. It doubles each time that this fails. */
const FIRST_WAIT = 5000
const LONGEST_WAIT = 60_000
const CHECK_ANSWERED_WITHIN = 5000
const HEARTBEAT = 30_000
/** Notices that come within this time cost one request. */
const TOGETHER = 500

let socket: Socket | undefined
let opening: Promise<void> | undefined
let lastAnswerAt = 0
let nextPause = FIRST_WAIT
let willFetch = false

/** Opens the connection as soon as the server can be reached. Returns false if it is open already. */
export async function linkGoEasy(): Promise<false | undefined> {
  getNetwork()
  const signedIn = async () => (await request()) || Promise.reject(NOTHING_TO_TELL)
  if (!(await repeatUntilAnswered(signedIn).catch(() => false))) return undefined
  if (da.sock.connected) return false
  await openSocket()
  return undefined
}

const openSocket = () => (opening ??= openAnew().finally(() => (opening = undefined)))

async function openAnew() {
  const { uid } = da
  if (!uid || da.sock.connected) return
  const ticket = await askServer<{ ticket: string }>('ticket', {}).then(
    (reply) => reply.ticket,
    (error) => {
      const isSignedOut = error.status === 401
      if (!isSignedOut && !isFinal(error)) void reopenLater()
      return undefined
    },
  )
  // Another user has signed in meanwhile. This attempt must connect him, since only one runs at a time.
  if (da.uid !== uid) return openAnew()
  if (!ticket) return
  closeSock()
  const { model, platform } = da.sysInfo
  let since = Infinity
  try {
    socket = connect(`${settings.socketUrl}?ticket=${encodeURIComponent(ticket)}`, `${uid}|${model}|${platform}|`, {
      open() {
        da.sock.connected = true
        since = lastAnswerAt = now()
        nextPause = FIRST_WAIT
        retryNow()
        // without a connection there was no notice of new messages
        fetchNews()
        sendUnsent()
        checkOften()
      },
      error: fetchNews,
      close() {
        socket = undefined
        da.sock.connected = false
        const wasCutAtOnce = now() - since < FIRST_WAIT
        void reopenLater(wasCutAtOnce)
      },
      message: readFrame,
    })
  } catch {
    da.sockOk = false
    emit('ping', { result: false, msg: 'sock失败', data: '0' })
  }
}

let losses = 0
let lastWasCutAtOnce = false

/**
 * The pause ends early if the server answers a request. If the connection was cut at once, the pause lasts its full
 * time: some networks let requests through, but no lasting connection.
 */
async function reopenLater(wasCutAtOnce = false) {
  const loss = ++losses
  // a new kind of trouble: the pauses are short again
  if (wasCutAtOnce !== lastWasCutAtOnce) nextPause = FIRST_WAIT
  lastWasCutAtOnce = wasCutAtOnce
  const waited = wasCutAtOnce ? pause(nextPause) : waitForServer(nextPause)
  nextPause = Math.min(nextPause * 2, LONGEST_WAIT)
  if (await waited) nextPause = FIRST_WAIT
  if (loss === losses) void openSocket()
}

export function closeSock() {
  losses++
  socket?.close()
  socket = undefined
  da.sock.connected = false
}

const fetchNews = () => void receive().catch(() => {})

function readFrame(text: string) {
  if (Number(text) === Number(PING)) lastAnswerAt = now()
  else if (Number(text) > BELOW_PORTS) emit('ping', { result: true, msg: 'ping消息', data: text })
  else {
    const [word, message, receiver] = text.split('_')
    if (word === MESSAGE_ARRIVED) sendMsgCallBack(message!, receiver!)
    else heedNotice(text)
  }
}

/** What the server reports: the user's chats have changed, or he has deleted a message or friend on any device. */
const ownNotices: Record<string, (content: string) => void> = {
  [CHATS]: (content) => fetchChange(Number(content)),
  [GONE]: removeHere,
}

function heedNotice(text: string) {
  const [from = '', content = ''] = text.split(BEHIND_ADDRESS)
  const [sendID, type = ''] = from.split('|')
  const ownNotice = sendID === da.uid ? ownNotices[type] : undefined
  // waits a moment: if this device made the change, the answer to its request comes first, and nothing is left to do
  if (ownNotice) return void later(TOGETHER, () => ownNotice(content))
  const friend = (da.friendList || []).find((one) => one.nickname_fid === sendID)
  if (willFetch || isBlocked(friend)) return
  willFetch = true
  later(TOGETHER, () => {
    willFetch = false
    if (!friend) Audio()
    emit('websock', { result: true, msg: '收到消息', data: { sendID, type, content } })
    fetchNews()
  })
}

/** Asks the server whether the connection still works, and replaces it if there is no answer. */
export async function ping(text = PING): Promise<boolean> {
  const [connection, askedAt] = [socket, now()]
  const isSent = await (connection?.send(text).then(
    () => true,
    () => false,
  ) ?? false)
  if (isSent)
    later(CHECK_ANSWERED_WITHIN, () => {
      if (lastAnswerAt >= askedAt || socket !== connection) return
      closeSock()
      void openSocket()
    })
  return isSent
}

/** A connection may die without any event: the app checks it regularly. On Android keep-alive.ts does so instead. */
function checkOften(connection = socket) {
  later(HEARTBEAT, () => {
    if (socket !== connection) return
    if (!da.auto) void ping()
    checkOften(connection)
  })
}

/** After an outage the connection may be dead, and notices lost. */
on('serverIsBack', () => {
  if (!da.sock.connected) return
  void ping()
  fetchNews()
})

/** The connection may have died while the app was in the background, and a new one takes a while. */
on('appInFront', fetchNews)

export interface Envelope {
  message: string
  /** The receiver of the message; by default the one in `da.sock`. */
  recID?: string
}

/** Tells a PC of a new print order. A phone without a connection sends nothing: the PC finds the order later. */
export async function sendMessage(envelope: Envelope): Promise<true | undefined> {
  const { message, recID = da.sock.recID } = envelope
  if (!message?.trim()) return undefined
  if (!da.sock.connected || !socket || !da.sockOk) {
    envelope.message = ''
    return true
  }
  await socket.send(`${recID}${BEHIND_ADDRESS}${message}`)
  return true
}

export function sendMsgCallBack(message: string, receiver: string) {
  const friend = (da.friendList || []).find((one) => one.nickname_fid === receiver)
  const item = (friend?.log || []).find((one: any) => one.hasBeenSentId === message)
  if (item) item.sendCol = null
}
