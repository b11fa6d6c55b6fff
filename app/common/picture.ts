/**
 * Where the app's own pictures are: descriptions and stored records name them by their place under `static/`, with or
 * without a way up to it. Icons come with the code; pictures of records have a full address and keep it, or lie on the server.
 */
import icons from 'virtual:icons'
import { FILES } from '#model/files.ts'
import { on } from '#app/kit/bus.ts'
import { noteLoss } from '#app/kit/cloud.ts'
import { onServer } from '#app/kit/server.ts'

const drawn = new Map<string, string>()

export const picture = (path: unknown): string => {
  const text = typeof path === 'string' ? path.trim() : ''
  if (!text || /^[a-z][a-z\d+.-]*:/i.test(text)) return text
  if (text.startsWith(FILES)) return onServer(text)
  const own = text.replace(/^(\.{0,2}\/)+/, '').replace(/^static\//, '')
  return Object.hasOwn(icons, own) ? drawing(own) : `/${own}`
}

function drawing(name: string) {
  const known = drawn.get(name) ?? `data:image/svg+xml,${encodeURIComponent(icons[name]!)}`
  drawn.set(name, known)
  return known
}

const NO_PICTURE = '/images_no.jpg'

/** Of a record: one that has none shows that. */
export const recordPicture = (path: unknown): string => picture(path) || NO_PICTURE

/** Stands where a picture did not come. An element whose record has none by now looks the same, and keeps it. */
const LOST = `${NO_PICTURE}#lost`

/** What did not come, by its element. */
const lost = new Map<HTMLImageElement, string>()
/** So often a picture is asked for again that may be gone for good. */
const TRIES = 3
const tries = new WeakMap<HTMLImageElement, { address: string; count: number }>()

/** A picture that does not come looks the same everywhere: as one that is missing. It may only have been the network. */
export function replaceLostPictures() {
  const replace = ({ target }: Event) => {
    if (!(target instanceof HTMLImageElement) || target.src.includes(NO_PICTURE)) return
    const address = target.src
    const before = tries.get(target)
    const count = before?.address === address ? before.count + 1 : 1
    tries.set(target, { address, count })
    target.src = LOST
    if (count > TRIES || !/^https?:/.test(address)) return
    lost.set(target, address)
    noteLoss()
  }
  // such an event stays with its element
  addEventListener('error', replace, true)
  on('inReach', () => {
    for (const [image, address] of lost) if (image.isConnected && image.src.endsWith(LOST)) image.src = address
    lost.clear()
  })
}
