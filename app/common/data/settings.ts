/** What the back end tells the app of its settings, before the app starts. */
export interface AppSettings {
  /** The account that sees the entries marked "TS_" and keeps the about page and the help texts. */
  adminUsername: string
  demoGroupId: string
  /** Where links to shared pages start; the app's own address without one. */
  shareLinkBase: string
  posterBackground: string
  httpUrl: string
}

export const settings: AppSettings = {
  adminUsername: '',
  demoGroupId: '',
  shareLinkBase: '',
  posterBackground: '',
  httpUrl: '/http',
}
