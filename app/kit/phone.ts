import { askPhone, onPhone, system } from './bridge.ts'
import { newKey } from './key.ts'

/** What the phone tells of itself. In the browser there is no status bar, by which the app knows that it is a web page. */
export interface SystemInfo {
  model: string
  platform: string
  statusBarHeight: number
  deviceId: string
}

let told: SystemInfo | undefined
let network = ''

/** Asks the phone around a packed app what the app may want to know at any moment; to be awaited before it starts. */
export async function openPhone() {
  if (!system) return
  // an app that misses an answer starts all the same
  const about = (plugin: string, method: string) => askPhone(plugin, method).catch(() => ({}))
  const [{ model = '' }, { height }, { connectionType = '' }] = await Promise.all([
    about('Device', 'getInfo'),
    about('StatusBar', 'getInfo'),
    about('Network', 'getStatus'),
  ])
  // a bar that is hidden just now is still there
  told = { model, platform: system, statusBarHeight: height || HIDDEN, deviceId: deviceId() }
  network = connectionType
  onPhone('Network', 'networkStatusChange', (status) => (network = status.connectionType))
}

const HIDDEN = 24

export const systemInfo = (): SystemInfo =>
  told ?? { model: '', platform: 'web', statusBarHeight: 0, deviceId: deviceId() }

/** The same for as long as this browser keeps its storage. */
function deviceId() {
  const known = localStorage.getItem('device')
  if (known) return known
  const made = newKey()
  localStorage.setItem('device', made)
  return made
}

export const networkType = (): string =>
  network || (navigator.onLine ? ((navigator as any).connection?.effectiveType ?? 'unknown') : 'none')

/** Coming to the front and going to the background; the first front is the start itself. */
export function onFrontAndBack(front: () => void, back: () => void) {
  const moved = (isInFront: boolean) => (isInFront ? front() : back())
  if (system) onPhone('App', 'appStateChange', ({ isActive }) => moved(isActive))
  else document.addEventListener('visibilitychange', () => moved(document.visibilityState === 'visible'))
  front()
}

/** Whether anybody can see the app: it may lie behind another one, or in a tab that nobody has looked at yet. */
export const isInSight = () => document.visibilityState === 'visible'

/** The phone goes on working while its screen is off, for as long as the app runs. */
export const stayAwake = () => askPhone('Phone', 'stayAwake')

/** The picture that the phone shows while it opens the app goes when there is something to see. */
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

/** Browsers let a page read the clipboard only where it came by a safe connection. */
export const canPaste = () => Boolean(system || navigator.clipboard?.readText)

/** Empty when the user does not allow it. */
export const pasteText = (): Promise<string> =>
  (system ? askPhone('Clipboard', 'read').then(({ value }) => value) : navigator.clipboard.readText()).catch(() => '')

/** Hands a picture to the phone's own list of apps; false where there is none, or the user thinks better of it. */
export async function sharePicture(picture: File): Promise<boolean> {
  if (system) return (await import('./phone-files.ts')).sharePicture(picture)
  if (!navigator.canShare?.({ files: [picture] })) return false
  return navigator.share({ files: [picture] }).then(
    () => true,
    () => false,
  )
}
