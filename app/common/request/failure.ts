/** What the user is told when the back end does not do what was asked. */
import { CloudError } from '#app/kit/cloud.ts'
import { titleOf } from '#app/tables.ts'

/** Of a save that nobody has answered, or that went wrong there, and that may be repeated safely. */
export const NOT_STORED = '尚未保存，内容已保留，请稍后再试'

/** Only a dead line is the network's fault. */
export const reasonOf = (error: unknown) =>
  error instanceof CloudError && error.status ? error.message : '请检查网络！'

export function failureOf(tbname: string, { status, message }: CloudError, isSave: boolean): string {
  // what stands in the way of a write says so itself
  if (status === 409) return message
  const isRefused = status >= 400 && status < 500
  return isSave && !isRefused ? `${message}\n${NOT_STORED}` : `${titleOf(tbname)} 加载失败！\n${message}`
}
