/** Finds a picture: the app's own ones by their place under `static/`, those of users on the server. */
import icons from 'virtual:icons'
import { FILES } from '#model/files.ts'
import { on } from '#app/kit/bus.ts'
import { noteServerLost } from '#app/kit/cloud.ts'
import { onServer } from '#app/kit/server.ts'

const iconAddresses = new Map<string, string>()

export const picture = (path: unknown): string => {
  const text = typeof path === 'string' ? path.trim() : ''
  if (!text || /^[a-z][a-z\d+.-]*:/i.test(text)) return text
  if (text.startsWith(FILES)) return onServer(text)
  const own = text.replace(/^(\.{0,2}\/)+/, '').replace(/^static\//, '')
  return Object.hasOwn(icons, own) ? iconAddress(own) : `/${own}`
}

function iconAddress(name: string) {
  const address = iconAddresses.get(name) ?? `data:image/svg+xml,${encodeURIComponent(icons[name]!)}`
  iconAddresses.set(name, address)
  return address
}

const NO_PICTURE = '/images_no.jpg'

export const recordPicture = (path: unknown): string => picture(path) || NO_PICTURE

/** Shown for a picture that could not be loaded. A record that has no picture shows the same one, without `#lost`. */
const LOST = `${NO_PICTURE}#lost`

const lostAddresses = new Map<HTMLImageElement, string>()
/** After this many repeated tries the app gives a picture up: its file may be gone for good. */
const TRIES = 3
const tries = new WeakMap<HTMLImageElement, { address: string; count: number }>()

/** Shows "no picture" in place of each picture that fails to load, and loads it again when the server is back. */
export function replaceLostPictures() {
  const replace = ({ target }: Event) => {
    if (!(target instanceof HTMLImageElement) || target.src.includes(NO_PICTURE)) return
    const address = target.src
    const lastTry = tries.get(target)
    const count = lastTry?.address === address ? lastTry.count + 1 : 1
    tries.set(target, { address, count })
    target.src = LOST
    if (count > TRIES || !/^https?:/.test(address)) return
    lostAddresses.set(target, address)
    noteServerLost()
  }
  // the error events of pictures do not bubble: the window hears them only with capture (`true`)
  addEventListener('error', replace, true)
  on('serverIsBack', () => {
    for (const [image, address] of lostAddresses) if (image.isConnected && image.src.endsWith(LOST)) image.src = address
    lostAddresses.clear()
  })
}
