/**
 * Checks the connection to the message socket when the user comes back to the app. On Android the app also runs behind
 * others, for hours: there it checks every half minute.
 */
import { PING } from '#model/socket.ts'
import { emit } from '#app/kit/bus.ts'
import { later } from '#app/kit/life.ts'
import { da } from '#app/common/data/da.ts'
import { linkGoEasy, ping } from './socket.ts'

const COUNT = 20_000
const PAUSE = 3000

let stopCount = () => {}

/** Opens the connection if there is none, and asks the server whether it works. */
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
    // socket.ts is opening a lost connection again already
    if (da.sock.connected) void checkSock()
    else countAgain()
  })
}
