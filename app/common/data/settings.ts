import type { Operator } from '#model/operator.ts'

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
  operator: { firm: '', site: '', otherSite: '', email: '', messenger: '', phone: '', smsProvider: '', updated: '' },
}
