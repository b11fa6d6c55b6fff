/** A stand-in for the program on a company's PC that prints for the app. Only developers and tests use the stand-in. */
import { WebSocket } from 'ws'
import type { Doc } from '#model/request.ts'
import { BEHIND_ADDRESS, SOCKET } from '#model/socket.ts'
import { signIn } from '../demo/session.ts'
import type { Session } from '../demo/session.ts'
import { asPaper } from './paper.ts'

const PLATFORM = 'WINDOWS'
const MINUTE = 60_000

interface TerminalSettings {
  address: string
  username: string
  password: string
  name: string
  printers?: string[]
  print: (text: string, printer: string) => void
}

/** Returns a function that switches the terminal off. */
export async function startTerminal(settings: TerminalSettings): Promise<() => void> {
  const { address, username, password, name, print } = settings
  const session = await signIn(address, username, password)
  const gid = await companyOf(session)
  const self = { userID: session.user._id, terminal: name, platform: PLATFORM, gid }
  const report = () => reportOnline(session, self, settings.printers ?? ['激光打印机', '小票打印机'])
  await report()

  let work = Promise.resolve()
  const printed = new Set<string>()
  /** Looks for jobs and prints them. Each call waits for the previous one, so that a job is handled only once. */
  const look = () => {
    work = work.then(() => printWaiting(session, self, print, printed)).catch((error) => console.error(error.message))
  }
  let socket = await connect(address, session, name, look)
  look()
  const beat = async () => {
    await report()
    if (socket.readyState === WebSocket.CLOSED) socket = await connect(address, session, name, look)
    // the notice of an order may have got lost
    look()
  }
  const timer = setInterval(() => void beat().catch((error) => console.error(error.message)), MINUTE)
  return () => {
    clearInterval(timer)
    socket.terminate()
  }
}

type Self = { userID: string; terminal: string; platform: string; gid: string }

async function companyOf({ ask, user }: Session): Promise<string> {
  const first = async (tbname: string, matchObj: Doc) =>
    (await ask({ tbname, M_action: 'ChaXun', matchObj, pageSize: 1 })).data?.[0]
  const own = await first('T_group', { uid: user._id })
  return own?._id ?? (await first('T_staff', { name_fid: user._id, state: '1' }))?.gid
}

async function reportOnline({ ask }: Session, self: Self, printers: string[]) {
  const content = { printings: printers.map((printName) => ({ printName })), up_time: Date.now() }
  const { updated } = await ask({ tbname: 'T_online', M_action: 'XiuGai', matchObj: { ...self }, contentObj: content })
  if (!updated) await ask({ tbname: 'T_online', M_action: 'TianJia', contentObj: { ...self, ...content } })
}

/** Prints each job that has no result, and stores its result. If storing fails, `printed` prevents a second print. */
async function printWaiting(
  { ask }: Session,
  { userID, terminal, platform, gid }: Self,
  print: Print,
  printed: Set<string>,
) {
  // includes orders that are marked as read: a phone of the same user may have marked them before they were printed
  const order = { order: 'print', receiptUsid: userID, receipName: terminal, receipTerminal: platform }
  const { data: orders = [] } = await ask({ tbname: 'T_message', M_action: 'ChaXun', matchObj: order, pageSize: 500 })
  const printerOf = new Map(orders.map(({ content }) => content.split(BEHIND_ADDRESS) as [string, string]))
  const waiting = { _id: { $in: [...printerOf.keys()] }, gid, result: '' }
  const { data: jobs = [] } = await ask({ tbname: 'T_print', M_action: 'ChaXun', matchObj: waiting, pageSize: 500 })
  const oldestFirst = jobs.reverse()
  for (const { _id, printContent } of oldestFirst) {
    if (!printed.has(_id)) print(asPaper(printContent), printerOf.get(_id)!)
    printed.add(_id)
    const contentObj = { result: '已打印', terminal, printCount: '1', up_time: Date.now() }
    await ask({ tbname: 'T_print', M_action: 'XiuGai', matchObj: { _id, gid }, contentObj })
  }
}

type Print = TerminalSettings['print']

async function connect(address: string, session: Session, name: string, onOrder: () => void): Promise<WebSocket> {
  const { ticket } = await session.call<{ ticket: string }>('ticket', {})
  const url = `${address.replace(/^http/, 'ws')}${SOCKET}?ticket=${encodeURIComponent(ticket)}`
  const socket = new WebSocket(url, [[session.user._id, encodeURIComponent(name), PLATFORM, ''].join('|')])
  socket.on('message', (text) => String(text).includes(`|print${BEHIND_ADDRESS}`) && onOrder())
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  return socket.on('error', () => socket.terminate())
}
