/** Checks the connection when the user opens the app or comes back to it, and on Android from then on all the time. */
import { PING } from '#model/socket.ts'
import { emit } from '#app/kit/bus.ts'
import { later } from '#app/kit/life.ts'
import { da } from '#app/common/data/da.ts'
import { linkGoEasy, ping } from './socket.ts'

const PAUSE = 3000
const WAIT = 20_000

let stopWaiting = () => {}

export function checkSock(text = PING): Promise<boolean> {
  pauseThenWait()
  if (!da.auto) void linkGoEasy()
  return ping(text)
}

function pauseThenWait() {
  stopWaiting()
  stopWaiting = later(PAUSE, autoPing)
}

/** On Android the app checks again later. The bar at the top shows the company's name for a moment. */
export function autoPing() {
  stopWaiting()
  if (da.sysInfo.platform !== 'android') return
  da.auto = true
  emit('setNavbarTitle', true)
  stopWaiting = later(WAIT, () => {
    da.auto = false
    // socket.ts is opening a lost connection again already
    if (da.sock.connected) void checkSock()
    else pauseThenWait()
  })
}
