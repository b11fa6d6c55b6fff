/** Checks the message connection when the user comes to the app. On Android it goes on, also behind other apps. */
import { PING } from '#model/socket.ts'
import { emit } from '#app/kit/bus.ts'
import { later } from '#app/kit/life.ts'
import { da } from '#app/common/data/da.ts'
import { linkGoEasy, ping } from './socket.ts'

const AFTER_CHECK = 3000
const BEFORE_NEXT = 20_000

let stopWaiting = () => {}

export function checkSock(text = PING): Promise<boolean> {
  startNextRound()
  if (!da.auto) void linkGoEasy()
  return ping(text)
}

function startNextRound() {
  stopWaiting()
  stopWaiting = later(AFTER_CHECK, autoPing)
}

export function autoPing() {
  stopWaiting()
  if (da.sysInfo.platform !== 'android') return // there socket.ts goes on checking
  da.auto = true
  emit('setNavbarTitle', true)
  stopWaiting = later(BEFORE_NEXT, () => {
    da.auto = false
    // socket.ts is opening a lost connection again already
    if (da.sock.connected) void checkSock()
    else startNextRound()
  })
}
