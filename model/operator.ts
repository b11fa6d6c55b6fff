/** The firm that runs the app. The legal texts and the update page name it. */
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
  /** The web site's registrations with the authorities, each with a link to the authority's page. */
  filings: { text: string; site: string }[]
}
