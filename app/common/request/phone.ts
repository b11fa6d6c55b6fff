/** The phone's network, screen and storage. */
import { toast } from '#app/kit/dialogs.ts'
import { networkType, stayAwake } from '#app/kit/phone.ts'
import { removeStorage as remove } from '#app/kit/storage.ts'
import { da } from '#app/common/data/da.ts'

export function getNetwork() {
  da.networkType = networkType()
  if (da.networkType === 'none') toast('连接失败，请检查网络！')
}

/** On Android the app goes on running, and receives messages, while the phone's screen is off. */
export function setWakeLock() {
  if (da.sysInfo.platform === 'android') stayAwake().catch(console.error)
}

/** Removes what the current page has stored on the phone. */
export const removeStorage = () => remove(da.routes.at(-1) ?? '')
