/** What the user is told when the back end does not do what was asked. */
import { CloudError, isRefused } from '#app/kit/cloud.ts'
import { titleOf } from '#app/tables.ts'

/** Of a save that nobody has answered, while nobody can be asked what became of it. */
export const MAYBE_STORED = '没有收到答复，可能已经保存'

/** The same of a deletion. Whoever deletes it once more hears that it is gone, or deletes it then. */
export const MAYBE_DELETED = '没有收到答复，可能已经删除'

/** Of what was typed after a save whose answer came late. */
export const SAVED_BEFORE = '之前的内容已经保存，后来的修改还没有保存'

/** Of a record that was there when its page was opened. */
export const GONE = '记录不存在或已被删除！'

/** Only a dead line is the network's fault. */
export const reasonOf = (error: unknown) =>
  error instanceof CloudError && error.status ? error.message : '请检查网络！'

/** `open` says of a write what nobody knows as long as it has no answer. */
export function failureOf(tbname: string, { status, message }: CloudError, open = ''): string {
  // what stands in the way of a write says so itself
  if (status === 409 || (open && isRefused(status))) return message
  return open ? `${message}\n${open}` : `${titleOf(tbname)} 加载失败！\n${message}`
}
