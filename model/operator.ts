/** Who runs the app, as its legal texts and the update page name them. */
export interface Operator {
  firm: string
  /** Where the app can be used on the web. */
  site: string
  otherSite: string
  email: string
  /** An account of a messenger. */
  messenger: string
  phone: string
  /** The firm whose service takes the codes to the phones. */
  smsProvider: string
  /** The day of the texts' last change. */
  updated: string
  /** The numbers under which the web site is registered, with the authorities' pages; those that are empty are left out. */
  filings: { text: string; site: string }[]
}
