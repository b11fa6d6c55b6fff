/**
 * The line to the message socket. It brings no messages, only word that some are waiting, and takes the same word to
 * others; where it fails, they find what is stored for them when they next look.
 */
import { BEHIND_ADDRESS, CHATS, GONE, PING, RECEIPT } from '#model/socket.ts'
import { isBlocked } from '#model/chat.ts'
import { now } from '#model/clock.ts'
import { emit, on } from '#app/kit/bus.ts'
import { untilReached } from '#app/kit/cloud.ts'
import { later } from '#app/kit/life.ts'
import { connect } from '#app/kit/socket.ts'
import type { Socket } from '#app/kit/socket.ts'
import { da } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import { sendUnsent } from './chat.ts'
import { heardOfChange, heardOfRemoval, receive } from './friends.ts'
import { ask, hurry, isFinal, pause } from './patience.ts'
import { getNetwork } from '#app/common/request/phone.ts'
import { request } from '#app/common/request/request.ts'
import { Audio } from './sounds.ts'

/** After a loss the line is tried again, ever more seldom while it fails. */
const SOON = 5000
const SELDOM = 60_000
const NO_ANSWER = 5000
/** So often a line is asked whether it still lives. */
const BEAT = 30_000
/** Notices that come together cost one look. */
const TOGETHER = 500

let task: Socket | undefined
let opening: Promise<void> | undefined
let answered = 0
let wait = SOON
let noticed = false

/** Opens the line unless there is one, then resolving false. An app that was opened without a network opens it later. */
export async function linkGoEasy(): Promise<false | undefined> {
  getNetwork()
  const signedIn = async () => (await request()) || Promise.reject(false)
  if (!(await untilReached(signedIn).catch(() => false))) return undefined
  if (da.sock.connected) return false
  await open()
  return undefined
}

const open = () => (opening ??= dial().finally(() => (opening = undefined)))

async function dial() {
  const { uid } = da
  if (!uid || da.sock.connected) return
  const ticket = await ask<{ ticket: string }>('ticket', {}).then(
    (reply) => reply.ticket,
    // whoever is signed out need not go on asking; a back end in trouble comes back
    (error) => void (error.status === 401 || isFinal(error) || void again()),
  )
  // whoever has signed in meanwhile was told that the line is on its way
  if (da.uid !== uid) return dial()
  if (!ticket) return
  closeSock()
  const { model, platform } = da.sysInfo
  let since = Infinity
  try {
    task = connect(`${settings.socketUrl}?ticket=${encodeURIComponent(ticket)}`, `${uid}|${model}|${platform}|`, {
      open() {
        da.sock.connected = true
        since = answered = now()
        wait = SOON
        hurry()
        // what came while there was no line has brought no notice
        look()
        sendUnsent()
        beat()
      },
      error: look,
      close() {
        task = undefined
        da.sock.connected = false
        void again(now() - since >= SOON)
      },
      message: hear,
    })
  } catch {
    da.sockOk = false
    emit('ping', { result: false, msg: 'sock失败', data: '0' })
  }
}

let losses = 0
let heededSigns = true

/**
 * As soon as anything gets through, so that whoever can write can also hear. Some networks let requests through and no
 * line: there a request is no sign.
 */
async function again(heedsSigns = true) {
  const loss = ++losses
  // how long nobody could be asked says nothing about the line
  if (heedsSigns !== heededSigns) wait = SOON
  heededSigns = heedsSigns
  const waited = heedsSigns ? pause(wait) : new Promise<void>((resolve) => later(wait, resolve))
  wait = Math.min(wait * 2, SELDOM)
  // a sign is a new beginning
  if (await waited) wait = SOON
  if (loss === losses) void open()
}

/** Whoever signs out hears nothing more. */
export function closeSock() {
  losses++
  task?.close()
  task = undefined
  da.sock.connected = false
}

const look = () => void receive().catch(() => {})

function hear(text: string) {
  if (Number(text) === Number(PING)) answered = now()
  else if (Number(text) > 1000) emit('ping', { result: true, msg: 'ping消息', data: text })
  else {
    const [word, message, receiver] = text.split('_')
    if (word === RECEIPT) sendMsgCallBack(message!, receiver!)
    else notice(text)
  }
}

/** What the user's own devices tell each other. */
const ownNotices: Record<string, (content: string) => void> = {
  [CHATS]: (content) => heardOfChange(Number(content)),
  [GONE]: heardOfRemoval,
}

/** Nobody who is blocked can keep the word of others from being heard. */
function notice(text: string) {
  const [from = '', content = ''] = text.split(BEHIND_ADDRESS)
  const [sendID, type = ''] = from.split('|')
  const own = sendID === da.uid ? ownNotices[type] : undefined
  // the answer to what this device has just done itself comes first
  if (own) return void later(TOGETHER, () => own(content))
  const friend = (da.friendList || []).find((one) => one.nickname_fid === sendID)
  if (noticed || isBlocked(friend)) return
  noticed = true
  later(TOGETHER, () => {
    noticed = false
    if (!friend) Audio()
    emit('websock', { result: true, msg: '收到消息', data: { sendID, type, content } })
    look()
  })
}

/** Asks for a sign of life. A line that gives none is replaced. */
export async function ping(text = PING): Promise<boolean> {
  const [line, asked] = [task, now()]
  const isSent = await (line?.send(text).then(
    () => true,
    () => false,
  ) ?? false)
  if (isSent)
    later(NO_ANSWER, () => {
      if (answered >= asked || task !== line) return
      closeSock()
      void open()
    })
  return isSent
}

/** Whoever only reads sends nothing that would show him a dead line. On Android the count that runs there asks. */
function beat(line = task) {
  later(BEAT, () => {
    if (task !== line) return
    if (!da.auto) void ping()
    beat(line)
  })
}

/** A line can look open and be dead; and what came during an outage has brought no notice. */
on('inReach', () => {
  if (!da.sock.connected) return
  void ping()
  look()
})

/** While the app lay behind others the line may have died, and it takes a while to notice that. */
on('inSight', look)

export interface Envelope {
  message: string
  /** To whom; without it, whom the shared state names. */
  recID?: string
}

/** Resolves true also when there is no line: what the notice is about is stored and will be found. */
export async function sendMessage(envelope: Envelope): Promise<true | undefined> {
  const { message, recID = da.sock.recID } = envelope
  if (!message?.trim()) return undefined
  if (!da.sock.connected || !task || !da.sockOk) {
    envelope.message = ''
    return true
  }
  await task.send(`${recID}${BEHIND_ADDRESS}${message}`)
  return true
}

/** A message has arrived: it is no longer marked as on its way. */
export function sendMsgCallBack(message: string, receiver: string) {
  const friend = (da.friendList || []).find((one) => one.nickname_fid === receiver)
  const item = (friend?.log || []).find((one: any) => one.hasBeenSentId === message)
  if (item) item.sendCol = null
}
