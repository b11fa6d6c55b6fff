/** Fetches each script before its `import()`: after a failed `import()` a browser never asks for the script again. */
import { fetchWhole } from './fetch-whole.ts'

const RETRY_AFTER = [300, 2000]

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

const fetched = new Map<string, Promise<unknown>>()

/** The browser has already loaded the files that `index.html` names. */
const isInDocument = (address: string) =>
  [...document.querySelectorAll<HTMLLinkElement | HTMLScriptElement>('link[href], script[src]')].some(
    (one) => ('src' in one ? one.src : one.href) === address,
  )

/** The built app calls this for each `import()`. `names` are the files of the script, and of all that it needs. */
export async function loadFiles<Module>(runImport: () => Promise<Module>, names: string[] = []): Promise<Module> {
  await Promise.all(names.map((name) => fetchOnce(new URL(import.meta.env.BASE_URL + name, location.href).href)))
  return runImport()
}

/** A failed fetch is forgotten, so that the next page that needs the file can try again. */
function fetchOnce(address: string): Promise<unknown> {
  const known = fetched.get(address)
  if (known) return known
  const file = isInDocument(address) ? Promise.resolve() : fetchFile(address)
  fetched.set(address, file)
  file.catch(() => fetched.delete(address))
  return file
}

async function fetchFile(address: string) {
  for (const wait of [...RETRY_AFTER, undefined]) {
    try {
      await fetchWhole(address, '加载失败，请检查网络！')
      break
    } catch (error: any) {
      // 404: the server has a newer version of the app, without this file
      if (wait === undefined || error.status === 404) throw error
      await pause(wait)
    }
  }
  if (address.endsWith('.css')) await addStyles(address)
}

const addStyles = (href: string) =>
  new Promise((resolve, reject) => {
    const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href })
    link.addEventListener('load', resolve)
    link.addEventListener('error', () => {
      link.remove()
      reject(new Error(`no styles from ${href}`))
    })
    document.head.append(link)
  })
