/**
 * How the built app loads its own files when they are first needed. A script that fails to come is remembered by the
 * browser for as long as the page lives, and could not be asked for again: so all files are fetched first, which nobody
 * remembers, and only then used, out of the browser's store.
 */
import { fetchWhole } from './transfer.ts'

/** A request that gets lost is no lost network: so long passes before each further try. */
const AGAIN = [300, 2000]

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** By their addresses; what the page itself has brought is there. */
const files = new Map<string, Promise<unknown>>()

const isThere = (address: string) =>
  [...document.querySelectorAll<HTMLLinkElement | HTMLScriptElement>('link[href], script[src]')].some(
    (one) => ('src' in one ? one.src : one.href) === address,
  )

/** Takes the place of the build's own loader: `names` are the script, what it needs, and their styles. */
export async function loadFiles<Module>(use: () => Promise<Module>, names: string[] = []): Promise<Module> {
  await Promise.all(names.map((name) => arrived(new URL(import.meta.env.BASE_URL + name, location.href).href)))
  return use()
}

/** What has failed is forgotten, so that the next one who needs it tries again. */
function arrived(address: string): Promise<unknown> {
  const known = files.get(address)
  if (known) return known
  const file = isThere(address) ? Promise.resolve() : get(address)
  files.set(address, file)
  file.catch(() => files.delete(address))
  return file
}

async function get(address: string) {
  for (const wait of [...AGAIN, undefined]) {
    try {
      await fetchWhole(address, '加载失败，请检查网络！')
      break
    } catch (error: any) {
      // one that is gone stays away
      if (wait === undefined || error.status === 404) throw error
      await pause(wait)
    }
  }
  if (address.endsWith('.css')) await wear(address)
}

const wear = (href: string) =>
  new Promise((resolve, reject) => {
    const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href })
    link.addEventListener('load', resolve)
    link.addEventListener('error', () => {
      link.remove()
      reject(new Error(`no styles from ${href}`))
    })
    document.head.append(link)
  })
