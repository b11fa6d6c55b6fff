import { askPhone, onPhone, system } from './bridge.ts'
import { newKey } from './new-key.ts'

/** What the phone tells of itself. In a browser `statusBarHeight` is 0: by that the app knows that it runs in one. */
export interface SystemInfo {
  model: string
  platform: string
  statusBarHeight: number
  deviceId: string
}

let told: SystemInfo | undefined
let network = ''

/** Asks the phone for its model, status bar and network, before the app for Android or iOS starts. */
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
  told = { model, platform: system, statusBarHeight: height || USUAL_STATUS_BAR, deviceId: deviceId() }
  network = connectionType
  onPhone('Network', 'networkStatusChange', (status) => (network = status.connectionType))
}

const USUAL_STATUS_BAR = 24

export const systemInfo = (): SystemInfo =>
  told ?? { model: '', platform: 'web', statusBarHeight: 0, deviceId: deviceId() }

/** Stays the same until the user clears his browser's storage. */
function deviceId() {
  const known = localStorage.getItem('device')
  if (known) return known
  const made = newKey()
  localStorage.setItem('device', made)
  return made
}

export const networkType = (): string =>
  network || (navigator.onLine ? ((navigator as any).connection?.effectiveType ?? 'unknown') : 'none')

/** `front` is called when the user comes to the app, also at its start, and `back` when he leaves it. */
export function onFrontAndBack(front: () => void, back: () => void) {
  const moved = (isInFront: boolean) => (isInFront ? front() : back())
  if (system) onPhone('App', 'appStateChange', ({ isActive }) => moved(isActive))
  else document.addEventListener('visibilitychange', () => moved(document.visibilityState === 'visible'))
  front()
}

/** False while the app lies behind another one, or in a browser's tab that its user has not opened yet. */
export const isInSight = () => document.visibilityState === 'visible'

/** Keeps the app running while the phone's screen is off. */
export const stayAwake = () => askPhone('Phone', 'stayAwake')

/** Takes away the picture that the phone shows while it opens the app. */
export const endSplash = () => void (system && askPhone('SplashScreen', 'hide'))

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

/** The text in the clipboard; empty if the user does not let the app read it. */
export const pasteText = (): Promise<string> =>
  (system ? askPhone('Clipboard', 'read').then(({ value }) => value) : navigator.clipboard.readText()).catch(() => '')

/** Opens the phone's list of apps to which a picture can be sent. False if there is none, or if the user closes it. */
export async function sharePicture(picture: File): Promise<boolean> {
  if (system) return (await import('./phone-files.ts')).sharePicture(picture)
  if (!navigator.canShare?.({ files: [picture] })) return false
  return navigator.share({ files: [picture] }).then(
    () => true,
    () => false,
  )
}
