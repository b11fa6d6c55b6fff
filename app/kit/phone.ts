import { askPhone, onPhone, system } from './bridge.ts'
import { newKey } from './new-key.ts'

/** A `statusBarHeight` of 0 tells the app that it runs in a browser. Nothing uses the `deviceId` yet. */
export interface SystemInfo {
  model: string
  platform: string
  statusBarHeight: number
  deviceId: string
}

let aboutPhone: SystemInfo | undefined
let network = ''

export async function openPhone() {
  if (!system) return
  // without an answer the app starts all the same
  const about = (plugin: string, method: string) => askPhone(plugin, method).catch(() => ({}))
  const [{ model = '' }, { height }, { connectionType = '' }] = await Promise.all([
    about('Device', 'getInfo'),
    about('StatusBar', 'getInfo'),
    about('Network', 'getStatus'),
  ])
  // a status bar that is hidden just now has no height
  aboutPhone = { model, platform: system, statusBarHeight: height || USUAL_STATUS_BAR, deviceId: deviceId() }
  network = connectionType
  onPhone('Network', 'networkStatusChange', (status) => (network = status.connectionType))
}

const USUAL_STATUS_BAR = 24

export const systemInfo = (): SystemInfo =>
  aboutPhone ?? { model: '', platform: 'web', statusBarHeight: 0, deviceId: deviceId() }

function deviceId() {
  const stored = localStorage.getItem('device')
  if (stored) return stored
  const made = newKey()
  localStorage.setItem('device', made)
  return made
}

export const networkType = (): string =>
  network || (navigator.onLine ? ((navigator as any).connection?.effectiveType ?? 'unknown') : 'none')

export function onFrontAndBack(onFront: () => void, onBack: () => void) {
  const tell = (isInFront: boolean) => (isInFront ? onFront() : onBack())
  if (system) onPhone('App', 'appStateChange', ({ isActive }) => tell(isActive))
  else document.addEventListener('visibilitychange', () => tell(document.visibilityState === 'visible'))
  onFront()
}

/** False behind another app, and in a tab of the browser that the user is not looking at. */
export const isInSight = () => document.visibilityState === 'visible'

/** Only for Android: the app then goes on running, and receives messages, while the phone's screen is off. */
export const stayAwake = () => askPhone('Phone', 'stayAwake')

export const hideSplash = () => void (system && askPhone('SplashScreen', 'hide'))

export async function copyText(text: string) {
  try {
    await (system ? askPhone('Clipboard', 'write', { string: text }) : navigator.clipboard.writeText(text))
    return true
  } catch {
    return false
  }
}

export const hideKeyboard = () => (document.activeElement as HTMLElement | null)?.blur?.()

/** Browsers let a page read the clipboard only if it was loaded by https. */
export const canPaste = () => Boolean(system || navigator.clipboard?.readText)

export const pasteText = (): Promise<string> =>
  (system ? askPhone('Clipboard', 'read').then(({ value }) => value) : navigator.clipboard.readText()).catch(() => '')

/** Offers the user the apps that can send the picture on. False if there are none, or if he chooses none. */
export async function sharePicture(picture: File): Promise<boolean> {
  if (system) return (await import('./phone-files.ts')).sharePicture(picture)
  if (!navigator.canShare?.({ files: [picture] })) return false
  return navigator.share({ files: [picture] }).then(
    () => true,
    () => false,
  )
}
