import type { Operator } from '#model/operator.ts'
import { read, untilReached } from '#app/kit/cloud.ts'
import { later } from '#app/kit/life.ts'
import { readSettings } from '#app/kit/screen.ts'
import { isPacked } from '#app/kit/server.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'

/** What the back end tells the app of its settings, before the app starts. */
export interface AppSettings {
  /** The user who sees the entries marked "TS_" and keeps the about page and the help texts. */
  adminUid: string
  /** The account behind the trial button. */
  demoUsername: string
  demoPassword: string
  demoGroupId: string
  /** Where links to shared pages start; the app's own address without one. */
  shareLinkBase: string
  posterBackground: string
  /** The picture of new accounts. */
  avatar: string
  httpUrl: string
  /** Where the message socket is. */
  socketUrl: string
  operator: Operator
}

export const settings: AppSettings = {
  adminUid: '',
  demoUsername: '',
  demoPassword: '',
  demoGroupId: '',
  shareLinkBase: '',
  posterBackground: '',
  avatar: '',
  httpUrl: '/http',
  socketUrl: '/socket',
  operator: {
    firm: '',
    site: '',
    otherSite: '',
    email: '',
    messenger: '',
    phone: '',
    smsProvider: '',
    updated: '',
    filings: [],
  },
}

const KEPT = 'settings'
/** Without a network the app says so itself, once it has started. */
const A_MOMENT = 4000

/**
 * The server writes its settings into the page that it serves. A packed app asks for them: it waits a moment only at its
 * very first start, and later goes on with those of the last one until the new ones are there.
 */
export async function knownSettings(): Promise<Partial<AppSettings>> {
  if (!isPacked) return readSettings()
  const asked = untilReached(() => read<AppSettings>('/settings')).then((told) => {
    setStorage(KEPT, told)
    return Object.assign(settings, told)
  })
  asked.catch(() => {})
  const patience = new Promise<Partial<AppSettings>>((resolve) => later(A_MOMENT, () => resolve({})))
  return getStorage<AppSettings>(KEPT) ?? Promise.race([asked.catch(() => ({})), patience])
}
