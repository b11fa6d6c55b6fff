/** The way from a packed app's page to the phone around it, which answers by the names of its plugins. Browsers have none. */

interface Bridge {
  isNativePlatform: () => boolean
  getPlatform: () => string
  nativePromise: (plugin: string, method: string, options: object) => Promise<any>
  addListener: (plugin: string, event: string, heard: (news: any) => void) => { remove: () => void }
}

const bridge: Bridge | undefined = (globalThis as any).Capacitor

/** "android" or "ios" in a packed app; empty in a browser, on whatever phone it runs. */
export const system = bridge?.isNativePlatform() ? bridge.getPlatform() : ''

/** Rejects when the phone refuses or fails, and when its user says no. */
export const askPhone = (plugin: string, method: string, options = {}) => bridge!.nativePromise(plugin, method, options)

/** Listens to the phone; the returned function stops it. */
export function onPhone(plugin: string, event: string, heard: (news: any) => void) {
  const listener = bridge!.addListener(plugin, event, heard)
  return () => listener.remove()
}
