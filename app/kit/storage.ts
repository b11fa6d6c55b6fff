/**
 * Stores JSON values on the phone. The app reads and writes a copy in memory. Small values are stored at once, large
 * ones (a friend list with its chats) a moment later, in the browser's database.
 */
const SMALL = 50_000
const PREFIX = 'app:'
const values = new Map<string, string>()
let large: Promise<IDBDatabase | null> | undefined

/** To be awaited before the app starts. */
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

/** In some releases of iOS 14 the database does not answer at the first start: the app then starts without it. */
const PATIENCE = 2000

async function readLarge() {
  const database = await openLarge()
  if (!database) return
  const store = database.transaction('values').objectStore('values')
  const [keys, texts] = await Promise.all([done(store.getAllKeys()), done(store.getAll())])
  for (const [i, key] of keys.entries())
    if (typeof texts[i] === 'string' && !values.has(String(key))) values.set(String(key), texts[i])
}

/** Undefined if the key was never stored, or was removed. */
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
      void inLarge((store) => store.delete(key))
      return
    } catch {
      // `localStorage` is full: the database takes the value
    }
  }
  localStorage.removeItem(PREFIX + key)
  void inLarge((store) => store.put(text, key))
}

export function removeStorage(key: string) {
  values.delete(key)
  localStorage.removeItem(PREFIX + key)
  void inLarge((store) => store.delete(key))
}

export function clearStorage() {
  for (const key of [...values.keys()]) localStorage.removeItem(PREFIX + key)
  values.clear()
  void inLarge((store) => store.clear())
}

/** Files are stored beside the values, under keys of their own. False if the phone has no room for this one. */
export const storeFile = async (key: string, file: File) => Boolean(await inLarge((store) => store.put(file, key)))

export const storedFile = (key: string) => inLarge<File | undefined>((store) => store.get(key))

export const removeFile = (key: string) => void inLarge((store) => store.delete(key))

const done = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

/** Null if the browser has no database, as in some private windows. Large values then last until the app is closed. */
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

/** Reads or writes in the database. A phone may have closed it while the user was in another app: it is reopened. */
async function inLarge<T>(work: (store: IDBObjectStore) => IDBRequest<T>, again = true): Promise<T | undefined> {
  const opened = openLarge()
  const database = await opened
  if (!database) return undefined
  try {
    const transaction = database.transaction('values', 'readwrite')
    // a full phone says so only at the end of the transaction
    const [answer] = await Promise.all([done(work(transaction.objectStore('values'))), ended(transaction)])
    return answer
  } catch {
    database.close()
    if (large === opened) large = undefined
    return again ? inLarge(work, false) : undefined
  }
}

const ended = (transaction: IDBTransaction) =>
  new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
  })
