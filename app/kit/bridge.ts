/** The app for Android and iOS is this same web app in a package. Here it asks the phone to do what a page cannot. */

interface Bridge {
  isNativePlatform: () => boolean
  getPlatform: () => string
  nativePromise: (plugin: string, method: string, options: object) => Promise<any>
  addListener: (plugin: string, event: string, onNews: (news: any) => void) => { remove: () => void }
}

const bridge: Bridge | undefined = (globalThis as any).Capacitor

/** "android" or "ios" in the packed app. Empty in every browser, even in that of a phone. */
export const system = bridge?.isNativePlatform() ? bridge.getPlatform() : ''

/** Only for the packed app: in a browser it throws. Fails if the phone or its user refuses. */
export const askPhone = (plugin: string, method: string, options = {}) => bridge!.nativePromise(plugin, method, options)

export function onPhone(plugin: string, event: string, onNews: (news: any) => void) {
  const listener = bridge!.addListener(plugin, event, onNews)
  return () => listener.remove()
}
