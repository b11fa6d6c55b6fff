/** From a record to a printer: the company's terminals are offered, and the one that is chosen gets an order. */
import { DAY, now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { writeReceiver } from '#model/socket.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { sendMessage } from '#app/common/chat/socket.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { pause } from '#app/kit/life.ts'

const MOST_TERMINALS = 6
/** A finger that taps twice must not reach what opens below it. */
const TWO_TAPS = 500
const A_MOMENT = 1000

export const printing = () => ({
  /** The company's terminals that have been connected within the last day. */
  tbData: [] as Doc[],
  onlineShow: false,
  /** The chosen terminal, and the printer among its own. */
  ind1: '' as number | '',
  ind2: '' as number | '',
})

export type Bar = ReturnType<typeof printing> & { mainClick: (command: string) => void }

/** Only the terminal program on Windows prints. */
export const isPrintTerminal = ({ platform }: Doc) => platform === 'WINDOWS'

/** Offers the user the company's print terminals. If there is none, he is told, and the page closes. */
export async function getOnline(this: Bar) {
  const matchObj = { gid: da.gid, up_time: { $gt: now() - DAY } }
  const query = { tbname: 'T_online', matchObj, lookArr: owners, projectObj: { _id: 0 }, pageSize: MOST_TERMINALS }
  const find = async () => {
    this.tbData = await rowsOf(query)
    const prints = this.tbData.some(isPrintTerminal)
    if (prints) await pause(TWO_TAPS)
    return prints
  }
  // a failed request has told the user why
  const prints = await waitFor(find).catch(() => undefined)
  if (prints === undefined) return
  this.onlineShow = prints
  if (prints) return
  toast('没有找到电脑端打印机')
  this.mainClick('back.png')
}

/** The server looks up whose account a terminal uses: its own record could name anybody. */
const owners = [
  { from: 'T_staff', localField: 'uid', foreignField: 'name_fid', as: 'staff' },
  { from: 'uni-id-users', localField: 'uid', foreignField: '_id', as: 'accounts' },
]

/** The owner's name on the company's staff list, else his own one. */
export const ownerOf = ({ gid, staff, accounts }: Doc): string =>
  staff.find((one: Doc) => one.gid === gid)?.name || accounts[0]?.nickname || ''

/** The user has chosen a printer: the page writes the job for it. With -1 he wants none, and the page closes. */
export function tprint(this: Bar, terminal: number, printer: number) {
  if (!this.onlineShow) return
  const isChosen = printer !== -1
  Object.assign(this, { onlineShow: false, ind1: isChosen ? terminal : '', ind2: isChosen ? printer : '' })
  this.mainClick(isChosen ? 'TBprint' : 'back.png')
}

/** Stores the order for a job that was written, and tells the terminal; one that is away finds it when it is back. */
export async function TBprint1(this: Bar, job: string | false) {
  const terminal = this.tbData[Number(this.ind1)]
  if (!job || !terminal) return toast('任务取消，打印id为空(待解决)')
  const { printName } = terminal.printings[Number(this.ind2)]
  const contentObj = orderFor(terminal, `${job}€${printName}`)
  const store = async () => {
    const stored = await zuvData({ datar: { tbname: 'T_message', M_action: 'TianJia', contentObj } })
    if (stored) await pause(A_MOMENT)
    return stored
  }
  if (!(await waitFor(store).catch(() => false))) return
  const recID = writeReceiver({ ...(terminal as any), uid: terminal.userID, kind: 'print' })
  sendMessage({ message: job, recID }).catch((error) => console.warn('print order', error))
  toast('打印请求已经发送')
  Object.assign(this, { tbData: [], ind1: '', ind2: '' })
  this.mainClick('back.png')
}

const orderFor = ({ userID, terminal, platform }: Doc, content: string) => ({
  sendUsid: da.uid,
  sendTerminal: da.sysInfo.platform,
  sendName: da.sysInfo.model,
  sendTime: now(),
  order: 'print',
  content,
  contentType: 1,
  contentDuration: '',
  receiptUsid: userID,
  receipTerminal: platform,
  receipName: terminal,
  receipTime: '',
  register_date: now(),
  up_time: '',
  uid: da.uid,
  gid: da.gid,
})
