/** Who runs the app, as its legal texts and the update page name them. */
export interface Operator {
  firm: string
  site: string
  otherSite: string
  email: string
  messenger: string
  phone: string
  smsProvider: string
  /** The day of the texts' last change. */
  updated: string
  /** Registrations of the web site, with pages of the authorities. Empty ones are left out. */
  filings: { text: string; site: string }[]
}
