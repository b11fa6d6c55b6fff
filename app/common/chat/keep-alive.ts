/** Checks the message connection when the user comes to the app, and on Android every 23 s, even in the background. */
import { PING } from '#model/socket.ts'
import { emit } from '#app/kit/bus.ts'
import { later } from '#app/kit/life.ts'
import { da } from '#app/common/data/da.ts'
import { linkGoEasy, ping } from './socket.ts'

const AFTER_CHECK = 3000
const BEFORE_NEXT = 20_000

let stopWaiting = () => {}

export async function checkSock(text = PING): Promise<boolean> {
  startNextRound()
  if (!da.auto) void linkGoEasy()
  const isSent = await ping(text)
  return isSent
}

function startNextRound() {
  stopWaiting()
  stopWaiting = later(AFTER_CHECK, autoPing)
}

export function autoPing() {
  stopWaiting()
  if (da.sysInfo.platform !== 'android') return // on other phones socket.ts checks the connection
  da.auto = true
  // for ten seconds the bar shows the name of the company in place of the title
  emit('setNavbarTitle', true)
  stopWaiting = later(BEFORE_NEXT, () => {
    da.auto = false
    // if the connection is lost, socket.ts opens a new one
    if (da.sock.connected) void checkSock()
    else startNextRound()
  })
}
