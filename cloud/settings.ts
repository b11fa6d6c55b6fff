/** All settings, from environment variables. Without any of them the app works on a fresh machine. */
import type { Operator } from '#model/operator.ts'
import { SOCKET } from '#model/socket.ts'
import { environment } from './environment.ts'

/** Each start of the server gives this account the password, and the phone number by which its user signs in. */
export interface Account {
  id: string
  username: string
  password: string
}

export interface Settings {
  production: boolean
  /** PORT, HOST: where the server listens. Only this machine reaches 127.0.0.1. */
  port: number
  host: string
  /** DATA_DIR: the folder of the embedded database and of uploaded files. */
  dataDir: string
  /** FILE_SPACE, DEMO_FILE_SPACE: how many MB of files one account may store, and how many the trial account. */
  fileSpace: number
  demoFileSpace: number
  /** WRITE_SPACE, DEMO_WRITE_SPACE: how many MB of records one account may write in a day, and how many the trial account. */
  writeSpace: number
  demoWriteSpace: number
  /** FREE_SPACE: how many MB must be free on the disk for new files, and for new records in the embedded database. */
  freeSpace: number
  /** DATABASE_URL: a PostgreSQL server (15 or later) in place of the embedded one; processes may share it. */
  databaseUrl: string
  /** TRUST_PROXY: "1" behind a proxy of our own, which then tells the visitor's address. */
  trustProxy: boolean
  /** APP_ORIGINS: the origins of packed apps, separated by commas. An unlisted packed app can't read our answers. */
  appOrigins: string[]
  /** ADMIN_ID, ADMIN_USER, ADMIN_PASSWORD: who locks help texts, edits versions and the about page, reads feedback. */
  administrator: Account
  /** DEMO_ID, DEMO_USER, DEMO_PASSWORD: the trial account, to which a button signs in anybody. */
  demo: Account
  /** DEMO_GROUP_ID: the company that users without one of their own look at. */
  demoGroupId: string
  /**
   * SHARE_LINK_BASE: links to shared pages begin with this address. If it is empty, they begin with the address at
   * which the user's app reaches the server.
   */
  shareLinkBase: string
  /** POSTER_BACKGROUND: the picture behind the poster that the app draws of a shared record. */
  posterBackground: string
  /** AVATAR: the picture of new accounts. Packed apps show it only if it lies on this server. */
  avatar: string
  /** HTTP_URL: where spreadsheets load LABELS. */
  httpUrl: string
  /** LABELS: suggestions, separated by commas, for spreadsheet columns that have no suggestions of their own. */
  labels: string[]
  /** SOCKET_URL: where phones reach the message socket. */
  socketUrl: string
  /** SMS_URL, SMS_KEY: for each code this service gets a POST of {mobile, code}, with the key as bearer token. */
  smsUrl: string
  smsKey: string
  /** OPERATOR_FIRM and the settings listed with it below: the firm in the legal texts, and its site's registrations. */
  operator: Operator
}

const ORIGIN = /^[a-z][a-z\d+.-]*:\/\/[^/\s]+$/

const INVENTED_FIRM = 'Vesko信息技术有限公司'
/**
 * Anybody can read these values here, so a server in production needs others. The phone number may be a stranger's, who
 * would get the administrator's codes.
 */
const PUBLISHED = { ADMIN_USER: '13000000001', ADMIN_PASSWORD: 'vesko-admin', DEMO_PASSWORD: 'vesko' }
/** The administrator, unless ADMIN_ID names another account. */
export const FIRST_ADMINISTRATOR = { id: '6a0000000000000000000001', password: PUBLISHED.ADMIN_PASSWORD }

export const hasKnownPassword = ({ password }: Account) => password === PUBLISHED.ADMIN_PASSWORD

export function readSettings(env: Record<string, string | undefined> = process.env): Settings {
  const { text, number, isProduction, isOn, address, list, phone } = environment(env)
  const production = isProduction()
  const publicValues = Object.entries(PUBLISHED).filter(([name, value]) => text(name, value) === value)
  if (production && publicValues.length)
    throw new Error(`In production these need values of your own: ${publicValues.map(([name]) => name).join(', ')}`)
  const adminPassword = text('ADMIN_PASSWORD', PUBLISHED.ADMIN_PASSWORD)
  const demoPassword = text('DEMO_PASSWORD', PUBLISHED.DEMO_PASSWORD)
  if (adminPassword === demoPassword)
    throw new Error('Every visitor is told DEMO_PASSWORD: it must be another one than ADMIN_PASSWORD.')
  const administrator = {
    id: text('ADMIN_ID', FIRST_ADMINISTRATOR.id),
    username: phone('ADMIN_USER', PUBLISHED.ADMIN_USER),
    password: adminPassword,
  }
  const demo = {
    id: text('DEMO_ID', '6a0000000000000000000002'),
    username: phone('DEMO_USER', '13000000002'),
    password: demoPassword,
  }
  if (administrator.id === demo.id || administrator.username === demo.username)
    throw new Error('Every visitor signs in to the trial account: ADMIN_USER and ADMIN_ID must name another one.')
  return {
    production,
    port: number('PORT', 8080),
    host: text('HOST', '127.0.0.1'),
    dataDir: text('DATA_DIR', 'data'),
    fileSpace: number('FILE_SPACE', 10_000),
    demoFileSpace: number('DEMO_FILE_SPACE', 500),
    writeSpace: number('WRITE_SPACE', 1000),
    demoWriteSpace: number('DEMO_WRITE_SPACE', 20),
    freeSpace: number('FREE_SPACE', 1000),
    databaseUrl: address('DATABASE_URL', 'postgres', 'postgresql'),
    trustProxy: isOn('TRUST_PROXY'),
    // the origins that packed apps on Android and iOS send
    appOrigins: list('APP_ORIGINS', 'https://localhost,capacitor://localhost', ORIGIN, 'protocols and hosts alone'),
    administrator,
    demo,
    demoGroupId: text('DEMO_GROUP_ID', '6a0000000000000000000003'),
    shareLinkBase: address('SHARE_LINK_BASE', 'http', 'https'),
    posterBackground: text('POSTER_BACKGROUND', '/poster.jpg'),
    avatar: text('AVATAR', '/empty-tx.png'),
    httpUrl: text('HTTP_URL', '/http'),
    labels: list('LABELS', ''),
    socketUrl: text('SOCKET_URL', SOCKET),
    smsUrl: address('SMS_URL', 'http', 'https'),
    smsKey: text('SMS_KEY'),
    operator: {
      firm: text('OPERATOR_FIRM', INVENTED_FIRM),
      site: text('OPERATOR_SITE', 'https://www.vesko.example'),
      otherSite: text('OPERATOR_OTHER_SITE', 'https://app.vesko.example'),
      email: text('OPERATOR_EMAIL', 'support@vesko.example'),
      messenger: text('OPERATOR_MESSENGER', 'vesko-support'),
      phone: text('OPERATOR_PHONE', '400-000-0000'),
      smsProvider: text('SMS_PROVIDER', '短信服务商'),
      updated: text('LEGAL_DATE', '2027年1月1日'),
      filings: [
        { text: text('SITE_FILING'), site: text('SITE_FILING_URL') },
        { text: text('POLICE_FILING'), site: text('POLICE_FILING_URL') },
      ].filter((filing) => filing.text),
    },
  }
}

/** The server prints these warnings when it starts in production without settings that it usually needs there. */
export const warnings = ({ production, smsUrl, trustProxy, operator }: Settings) =>
  [
    !smsUrl && 'Without SMS_URL no code can be sent: nobody can register, or set a new password.',
    !trustProxy &&
      'Behind a web server set TRUST_PROXY=1: without it all visitors count as one, and the wrong passwords of one keep ' +
        'all others from signing in.',
    operator.firm === INVENTED_FIRM &&
      'The legal texts name an invented firm: set OPERATOR_FIRM and the settings beside it.',
  ].filter((warning) => production && warning)

/** The settings that the app needs. Everybody can read them: the trial account's password is meant for all. */
export const settingsForApp = (settings: Settings) => ({
  adminUid: settings.administrator.id,
  demoUsername: settings.demo.username,
  demoPassword: settings.demo.password,
  demoGroupId: settings.demoGroupId,
  shareLinkBase: settings.shareLinkBase,
  posterBackground: settings.posterBackground,
  avatar: settings.avatar,
  httpUrl: settings.httpUrl,
  socketUrl: settings.socketUrl,
  operator: settings.operator,
})
