import type { Operator } from '#model/operator.ts'
import { read, repeatUntilAnswered } from '#app/kit/cloud.ts'
import { later } from '#app/kit/life.ts'
import { readSettings } from '#app/kit/screen.ts'
import { isPacked } from '#app/kit/server.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'

/** The settings that the server tells the app before it starts. */
export interface AppSettings {
  /** The administrator, who sees the entries marked "TS_", and writes the about page and the help texts. */
  adminUid: string
  /** The account behind the trial button. */
  demoUsername: string
  demoPassword: string
  /** The example company, which a user without one sees. */
  demoGroupId: string
  /** The address with which links to shared pages begin, if that is not the app's own. */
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

/**
 * The server writes its settings into the page that it serves. An installed app has to ask for them. It waits for the
 * answer at its first start only, and for a moment; later it begins with the settings of the start before.
 */
export async function knownSettings(): Promise<Partial<AppSettings>> {
  if (!isPacked) return readSettings()
  const asked = repeatUntilAnswered(() => read<AppSettings>('/settings')).then((told) => {
    setStorage(STORED_AS, told)
    return Object.assign(settings, told)
  })
  asked.catch(() => {})
  const patience = new Promise<Partial<AppSettings>>((resolve) => later(LONGEST_WAIT, () => resolve({})))
  return getStorage<AppSettings>(STORED_AS) ?? Promise.race([asked.catch(() => ({})), patience])
}
