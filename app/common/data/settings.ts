import type { Operator } from '#model/operator.ts'
import { read, repeatUntilAnswered } from '#app/kit/cloud.ts'
import { later } from '#app/kit/life.ts'
import { settingsFromServer } from '#app/kit/screen.ts'
import { isPacked } from '#app/kit/server.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'

/** Settings of the server that the app needs before it starts. */
export interface AppSettings {
  /** The administrator sees menu entries marked "TS_", and writes the about page, for example. */
  adminUid: string
  demoUsername: string
  demoPassword: string
  /** The company that users without one see as an example. */
  demoGroupId: string
  /** The beginning of links to shared pages, if it is not the address of the app. */
  shareLinkBase: string
  posterBackground: string
  /** The picture of new accounts. */
  avatar: string
  httpUrl: string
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

const STORED_AS = 'settings'
const LONGEST_WAIT = 4000

/** The first settings: a browser finds them in the page, an installed app in its storage or on the server. */
export async function knownSettings(): Promise<Partial<AppSettings>> {
  if (!isPacked) return settingsFromServer()
  const fromServer = repeatUntilAnswered(() => read<AppSettings>('/settings')).then((received) => {
    setStorage(STORED_AS, received)
    return Object.assign(settings, received)
  })
  fromServer.catch(() => {})
  const timeLimit = new Promise<Partial<AppSettings>>((resolve) => later(LONGEST_WAIT, () => resolve({})))
  return getStorage<AppSettings>(STORED_AS) ?? Promise.race([fromServer.catch(() => ({})), timeLimit])
}
