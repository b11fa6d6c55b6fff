/** Speaks with the phone from a packed app, which is this same web page, built into an app for Android or iOS. */

interface Bridge {
  isNativePlatform: () => boolean
  getPlatform: () => string
  nativePromise: (plugin: string, method: string, options: object) => Promise<any>
  addListener: (plugin: string, event: string, heard: (news: any) => void) => { remove: () => void }
}

const bridge: Bridge | undefined = (globalThis as any).Capacitor

/** "android" or "ios" in a packed app; empty in a browser, on whatever phone it runs. */
export const system = bridge?.isNativePlatform() ? bridge.getPlatform() : ''

/** Fails if the phone refuses, or if its user says no. */
export const askPhone = (plugin: string, method: string, options = {}) => bridge!.nativePromise(plugin, method, options)

/** Calls `heard` with the phone's news until the returned function is called. */
export function onPhone(plugin: string, event: string, heard: (news: any) => void) {
  const listener = bridge!.addListener(plugin, event, heard)
  return () => listener.remove()
}
