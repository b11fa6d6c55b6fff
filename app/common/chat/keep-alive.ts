/**
 * Looks after the line to the message socket. A phone with Android lets the app go on behind others, where nobody comes
 * back to it for hours: there a count begins anew after each look.
 */
import { PING } from '#model/socket.ts'
import { emit } from '#app/kit/bus.ts'
import { later } from '#app/kit/life.ts'
import { da } from '#app/common/data/da.ts'
import { linkGoEasy, ping } from './socket.ts'

const COUNT = 20_000
const PAUSE = 3000

let stopCount = () => {}

/** Opens the line if need be, and asks for a sign of life. */
export function checkSock(text = PING): Promise<boolean> {
  countAgain()
  if (!da.auto) void linkGoEasy()
  return ping(text)
}

function countAgain() {
  stopCount()
  stopCount = later(PAUSE, autoPing)
}

export function autoPing() {
  stopCount()
  if (da.sysInfo.platform !== 'android') return
  da.auto = true
  emit('setNavbarTitle', true)
  stopCount = later(COUNT, () => {
    da.auto = false
    // a line that is lost is being tried again already, without a word to the user
    if (da.sock.connected) void checkSock()
    else countAgain()
  })
}
