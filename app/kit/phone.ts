import { newKey } from './key.ts'

/** What the phone tells of itself. In the browser there is no status bar, by which the app knows that it is a web page. */
export interface SystemInfo {
  model: string
  platform: string
  statusBarHeight: number
  deviceId: string
}

export const systemInfo = (): SystemInfo => ({
  model: '',
  platform: /android/i.test(navigator.userAgent) ? 'android' : /iphone|ipad/i.test(navigator.userAgent) ? 'ios' : 'web',
  statusBarHeight: 0,
  deviceId: deviceId(),
})

/** The same for as long as this browser keeps its storage. */
function deviceId() {
  const known = localStorage.getItem('device')
  if (known) return known
  const made = newKey()
  localStorage.setItem('device', made)
  return made
}

export const networkType = (): string =>
  navigator.onLine ? ((navigator as any).connection?.effectiveType ?? 'unknown') : 'none'

/** Coming to the front and going to the background; the first front is the start itself. */
export function onFrontAndBack(front: () => void, back: () => void) {
  document.addEventListener('visibilitychange', () => (document.visibilityState === 'visible' ? front() : back()))
  front()
}

let lock: { release: () => Promise<void> } | undefined

/** Keeps the screen on, where the browser can. */
export async function setScreenAwake(on: boolean) {
  const wakeLock = (navigator as any).wakeLock
  if (!on) await lock?.release()
  lock = on && wakeLock ? await wakeLock.request('screen').catch(() => undefined) : undefined
}

export async function copyText(text: string) {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return false
  }
}

export const hideKeyboard = () => (document.activeElement as HTMLElement | null)?.blur?.()

/** Browsers let a page read the clipboard only where it came by a safe connection. */
export const canPaste = () => Boolean(navigator.clipboard?.readText)

/** Empty when the user does not allow it. */
export const pasteText = () => navigator.clipboard.readText().catch(() => '')

/** Hands a picture to the phone's own list of apps; false where there is none, or the user thinks better of it. */
export async function sharePicture(picture: File): Promise<boolean> {
  if (!navigator.canShare?.({ files: [picture] })) return false
  return navigator.share({ files: [picture] }).then(
    () => true,
    () => false,
  )
}
