/**
 * The phone's storage of JSON values. Reads and writes are at once, from memory; small values are also on the
 * phone at once, large ones (a friend list with its chats) a moment later, in the browser's database.
 */
const SMALL = 50_000
const PREFIX = 'app:'
const values = new Map<string, string>()
let large: Promise<IDBDatabase | null> | undefined

/** Reads what the phone holds; to be awaited before the app starts. */
export async function openStorage() {
  for (const key of Object.keys(localStorage)) {
    if (key.startsWith(PREFIX)) values.set(key.slice(PREFIX.length), localStorage.getItem(key)!)
  }
  addEventListener('storage', ({ key, newValue }) => {
    if (!key?.startsWith(PREFIX)) return
    if (newValue === null) values.delete(key.slice(PREFIX.length))
    else values.set(key.slice(PREFIX.length), newValue)
  })
  await Promise.race([readLarge().catch(console.error), new Promise((resolve) => setTimeout(resolve, PATIENCE))])
}

/** Some releases of iOS 14 do not answer at the first start, and some browsers lose values: the app begins without them. */
const PATIENCE = 2000

async function readLarge() {
  const database = await openLarge()
  if (!database) return
  const store = database.transaction('values').objectStore('values')
  const [keys, texts] = await Promise.all([done(store.getAllKeys()), done(store.getAll())])
  keys.forEach((key, i) => values.has(String(key)) || values.set(String(key), texts[i]))
}

/** Undefined when the key was never stored or was removed: missing is not empty. */
export function getStorage<T = any>(key: string): T | undefined {
  const text = values.get(key)
  return text === undefined ? undefined : JSON.parse(text)
}

export const keysUnder = (prefix: string) => [...values.keys()].filter((key) => key.startsWith(prefix))

export const storedUnder = <T = any>(prefix: string): T[] => keysUnder(prefix).map((key) => getStorage(key)!)

export function setStorage(key: string, value: unknown) {
  const text = JSON.stringify(value ?? null)
  values.set(key, text)
  if (text.length <= SMALL) {
    try {
      localStorage.setItem(PREFIX + key, text)
      void writeLarge((store) => store.delete(key))
      return
    } catch {
      // full: the database takes it
    }
  }
  localStorage.removeItem(PREFIX + key)
  void writeLarge((store) => store.put(text, key))
}

export function removeStorage(key: string) {
  values.delete(key)
  localStorage.removeItem(PREFIX + key)
  void writeLarge((store) => store.delete(key))
}

export function clearStorage() {
  for (const key of [...values.keys()]) localStorage.removeItem(PREFIX + key)
  values.clear()
  void writeLarge((store) => store.clear())
}

const done = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

/** Null where the browser has no database to give, as in some private windows: then large values last until closing. */
function openLarge() {
  large ??= new Promise((resolve) => {
    if (typeof indexedDB === 'undefined') return resolve(null)
    const request = indexedDB.open('app', 1)
    request.onupgradeneeded = () => request.result.createObjectStore('values')
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => resolve(null)
  })
  return large
}

/** Some phones close the database while the app lies behind others: then it is opened once more. */
async function writeLarge(work: (store: IDBObjectStore) => IDBRequest, again = true) {
  const opened = openLarge()
  const database = await opened
  if (!database) return
  try {
    await done(work(database.transaction('values', 'readwrite').objectStore('values')))
  } catch {
    database.close()
    if (large === opened) large = undefined
    if (again) await writeLarge(work, false)
  }
}
