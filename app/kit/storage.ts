/** Keeps JSON values in memory and on the phone: large ones, such as a friend list, in the browser's database. */
const SMALL = 50_000
const PREFIX = 'app:'
/** Until the database has stored a large value, `localStorage` keeps a copy: the user may reload the app meanwhile. */
const COPY = 'copy:'
const values = new Map<string, string>()
let connection: Promise<IDBDatabase | null> | undefined
/** Sends large values to the other tabs. The browser itself sends small ones. */
let tabs: BroadcastChannel | undefined

const isLarge = (text = '') => text.length > SMALL

export async function openStorage() {
  for (const key of Object.keys(localStorage)) {
    const prefix = [PREFIX, COPY].find((one) => key.startsWith(one))
    if (prefix) values.set(key.slice(prefix.length), localStorage.getItem(key)!)
  }
  addEventListener('storage', ({ key, oldValue, newValue }) => {
    if (!key?.startsWith(PREFIX)) return
    const name = key.slice(PREFIX.length)
    if (newValue !== null) values.set(name, newValue)
    // Another tab has deleted the value, or has stored a new one in the database. If `tabs` has already brought the new
    // value, this tab keeps it.
    else if (values.get(name) === oldValue) values.delete(name)
  })
  if (typeof BroadcastChannel !== 'undefined') {
    tabs = new BroadcastChannel('large values')
    tabs.addEventListener('message', ({ data: { key, text } }) => {
      if (text === undefined) values.delete(key)
      else values.set(key, text)
    })
  }
  await Promise.race([readDatabase().catch(console.error), new Promise((resolve) => setTimeout(resolve, PATIENCE))])
}

/** In some releases of iOS 14 the database does not answer at the first start: the app then starts without it. */
const PATIENCE = 2000

async function readDatabase() {
  const database = await openDatabase()
  if (!database) return
  const store = database.transaction('values').objectStore('values')
  const [keys, texts] = await Promise.all([resultOf(store.getAllKeys()), resultOf(store.getAll())])
  for (const [i, key] of keys.entries())
    if (typeof texts[i] === 'string' && !values.has(String(key))) values.set(String(key), texts[i])
}

export function getStorage<T = any>(key: string): T | undefined {
  const text = values.get(key)
  return text === undefined ? undefined : JSON.parse(text)
}

export const keysUnder = (prefix: string) => [...values.keys()].filter((key) => key.startsWith(prefix))

export const storedUnder = <T = any>(prefix: string): T[] => keysUnder(prefix).map((key) => getStorage(key)!)

export function setStorage(key: string, value: unknown) {
  const text = JSON.stringify(value ?? null)
  values.set(key, text)
  if (!isLarge(text)) {
    try {
      localStorage.setItem(PREFIX + key, text)
      localStorage.removeItem(COPY + key)
      void inDatabase((store) => store.delete(key))
      return
    } catch {
      // `localStorage` is full: the database takes the value
    }
  }
  localStorage.removeItem(PREFIX + key)
  tabs?.postMessage({ key, text })
  void storeLarge(key, text)
}

async function storeLarge(key: string, text: string) {
  localStorage.removeItem(COPY + key)
  try {
    localStorage.setItem(COPY + key, text)
  } catch {
    // `localStorage` has no room for a copy
  }
  const isStored = await inDatabase((store) => store.put(text, key))
  // the copy may already be that of a newer value
  if (isStored && localStorage.getItem(COPY + key) === text) localStorage.removeItem(COPY + key)
}

export function removeStorage(key: string) {
  forget(key)
  void inDatabase((store) => store.delete(key))
}

export function clearStorage() {
  for (const key of [...values.keys()]) forget(key)
  void inDatabase((store) => store.clear())
}

function forget(key: string) {
  // the browser tells the other tabs only of what was in `localStorage`
  if (localStorage.getItem(PREFIX + key) === null) tabs?.postMessage({ key })
  values.delete(key)
  localStorage.removeItem(PREFIX + key)
  localStorage.removeItem(COPY + key)
}

/** Stores a file in the same database. False if that fails, for example because the phone is full. */
export const storeFile = async (key: string, file: File) => Boolean(await inDatabase((store) => store.put(file, key)))

export const storedFile = (key: string) => inDatabase<File | undefined>((store) => store.get(key))

export const removeFile = (key: string) => void inDatabase((store) => store.delete(key))

const resultOf = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

/** Null if the browser has no database, as in some private windows. */
function openDatabase() {
  connection ??= new Promise((resolve) => {
    if (typeof indexedDB === 'undefined') return resolve(null)
    const request = indexedDB.open('app', 1)
    request.onupgradeneeded = () => request.result.createObjectStore('values')
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => resolve(null)
  })
  return connection
}

/** A phone may have closed the database while the user was in another app: then it is opened again. */
async function inDatabase<T>(work: (store: IDBObjectStore) => IDBRequest<T>, again = true): Promise<T | undefined> {
  const opened = openDatabase()
  const database = await opened
  if (!database) return undefined
  try {
    const transaction = database.transaction('values', 'readwrite')
    // a full phone says so only at the end of the transaction
    const [answer] = await Promise.all([resultOf(work(transaction.objectStore('values'))), endOf(transaction)])
    return answer
  } catch {
    database.close()
    if (connection === opened) connection = undefined
    return again ? inDatabase(work, false) : undefined
  }
}

const endOf = (transaction: IDBTransaction) =>
  new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
  })
