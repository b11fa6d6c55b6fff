import { existsSync, readdirSync } from 'node:fs'
import { resolve } from 'node:path'

/** The settings of a firm for its own packages, from environment variables. */
export interface Settings {
  /** SERVER: where the back end is. Phones let a packed app speak only to addresses with https. */
  server: string
  /** APP_ID: by it phones tell apps apart. Never change it: phones would take the next version for another app. */
  id: string
  /** APPLE_TEAM: the ten characters that Apple gives the team that signs the packages for iOS. */
  team: string
  key?: {
    /** ANDROID_KEY: the file with the key that signs all your packages for Android. ANDROID_KEY_PASSWORD opens it. */
    file: string
    /** ANDROID_KEY_ALIAS: the key's name in that file. */
    alias: string
  }
}

export function readSettings(env: Record<string, string | undefined> = process.env): Settings {
  const { SERVER: server = '', APP_ID: id = '', APPLE_TEAM: team = '', ANDROID_KEY: key } = env
  if (!/^https:\/\/[^\s"<>?#]+$/.test(server))
    throw new Error('SERVER must be the address at which phones reach your server, such as https://office.example')
  // Android refuses hyphens, and iOS underscores
  if (!/^[a-z][a-z\d]*(\.[a-z][a-z\d]*)+$/i.test(id))
    throw new Error('APP_ID must be words of letters and digits, with dots between them, such as example.firm.office')
  if (!/^([A-Z\d]{10})?$/.test(team))
    throw new Error('APPLE_TEAM must be the ten characters of your team, such as A1B2C3D4E5')
  if (key && !existsSync(key))
    throw new Error(`ANDROID_KEY must be the path of the file with your key: there is no ${key}`)
  return {
    server: server.replace(/\/+$/, ''),
    id,
    team,
    key: key ? { file: resolve(key), alias: env.ANDROID_KEY_ALIAS || 'key0' } : undefined,
  }
}

/** The command deletes the old project. If the key went with it, the firm could never update its app again. */
export function requireNoKeyIn(project: string, ownKey?: string) {
  const files = existsSync(project) ? readdirSync(project, { recursive: true, encoding: 'utf8' }) : []
  const key = files
    .map((file) => resolve(project, file))
    .find((file) => /\.(jks|keystore)$/.test(file) || file === ownKey)
  if (key) throw new Error(`This command deletes ${project}: first move your key out of it, and keep it safe: ${key}`)
}
