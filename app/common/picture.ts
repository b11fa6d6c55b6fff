/**
 * Where the app's own pictures are: descriptions and stored records name them by their place under `static/`, with or
 * without a way up to it. Icons come with the code; pictures of records have a full address and keep it, or lie on the server.
 */
import icons from 'virtual:icons'
import { FILES } from '#model/files.ts'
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

/** A picture that does not come looks the same everywhere: as one that is missing. */
export const replaceLostPictures = () =>
  addEventListener(
    'error',
    ({ target }) => {
      if (target instanceof HTMLImageElement && !target.src.endsWith(NO_PICTURE)) target.src = NO_PICTURE
    },
    // such an event stays with its element
    true,
  )
