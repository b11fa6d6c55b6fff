import { toast } from '#app/kit/dialogs.ts'
import { networkType, stayAwake } from '#app/kit/phone.ts'
import { removeStorage as remove } from '#app/kit/storage.ts'
import { da } from '#app/common/data/da.ts'

/** Called before the app loads the user's data, and before it connects his chat. */
export function getNetwork() {
  da.networkType = networkType()
  if (da.networkType === 'none') toast('连接失败，请检查网络！')
}

export function setWakeLock() {
  if (da.sysInfo.platform === 'android') stayAwake().catch(console.error)
}

/** When a list or form closes, the phone forgets the rows that a sheet has stored under the page's address. */
export const removeStorage = () => remove(da.routes.at(-1) ?? '')
