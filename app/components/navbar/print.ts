/** Prints a record, list or sheet: the user chooses a printer, and the PC with that printer gets the print order. */
import { DAY, now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { writeReceiver } from '#model/socket.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { sendMessage } from '#app/common/chat/socket.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { pause } from '#app/kit/life.ts'

const MOST_TERMINALS = 6
/** A double tap must not reach the list of printers that opens under the finger. */
const DOUBLE_TAP = 500
const A_MOMENT = 1000

export const printing = () => ({
  /** The computers of the company whose print program has run within the last day. */
  tbData: [] as Doc[],
  onlineShow: false,
  /** The chosen terminal, and the chosen one of its printers. */
  ind1: '' as number | '',
  ind2: '' as number | '',
})

export type Bar = ReturnType<typeof printing> & { mainClick: (command: string) => void }

export const isPrintTerminal = ({ platform }: Doc) => platform === 'WINDOWS'

/**
 * Shows the printers of the company. If there are none, the page closes. The user loses nothing, since he has to save
 * before he can print.
 */
export async function getOnline(this: Bar) {
  const matchObj = { gid: da.gid, up_time: { $gt: now() - DAY } }
  const query = {
    tbname: 'T_online',
    matchObj,
    lookArr: usersOfTerminals,
    projectObj: { _id: 0 },
    pageSize: MOST_TERMINALS,
  }
  const find = async () => {
    this.tbData = await rowsOf(query)
    const hasPrinter = this.tbData.some(isPrintTerminal)
    if (hasPrinter) await pause(DOUBLE_TAP)
    return hasPrinter
  }
  // the user has been told why a request failed
  const hasPrinter = await waitFor(find).catch(() => undefined)
  if (hasPrinter === undefined) return
  this.onlineShow = hasPrinter
  if (hasPrinter) return
  toast('没有找到电脑端打印机')
  this.mainClick('back.png')
}

/** The server looks up who uses a terminal: a name in the terminal's own record could be made up. */
const usersOfTerminals = [
  { from: 'T_staff', localField: 'uid', foreignField: 'name_fid', as: 'staff' },
  { from: 'uni-id-users', localField: 'uid', foreignField: '_id', as: 'accounts' },
]

export const userOfTerminal = ({ gid, staff, accounts }: Doc): string =>
  staff.find((one: Doc) => one.gid === gid)?.name || accounts[0]?.nickname || ''

/** When the user has chosen a printer, the page makes the print job. If he taps 不打印 (-1), the page closes. */
export function tprint(this: Bar, terminal: number, printer: number) {
  if (!this.onlineShow) return
  const isChosen = printer !== -1
  Object.assign(this, { onlineShow: false, ind1: isChosen ? terminal : '', ind2: isChosen ? printer : '' })
  this.mainClick(isChosen ? 'TBprint' : 'back.png')
}

/** Stores the order and tells the terminal. A terminal that is not running finds the order later. */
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
