/** The messages that the user reads when a request fails. */
import { CloudError, isRefused } from '#app/kit/cloud.ts'
import { titleOf } from '#app/tables.ts'

/** The answer to a save got lost, and the server cannot be asked for it. */
export const MAYBE_STORED = '没有收到答复，可能已经保存'

export const MAYBE_DELETED = '没有收到答复，可能已经删除'

/** Thrown to end work without a message to the user: usually he has read one already. */
export const NOTHING_TO_TELL = false

/** The server has stored the form, but its answer came late: the user has changed the form since. */
export const SAVED_BEFORE = '之前的内容已经保存，后来的修改还没有保存'

/** The record was not found: usually a colleague has deleted it. */
export const GONE = '记录不存在或已被删除！'

export const reasonOf = (error: unknown) =>
  error instanceof CloudError && error.status ? error.message : '请检查网络！'

/** After a save or a deletion the user reads `maybeDone`, unless the server has refused. */
export function failureOf(tbname: string, { status, message }: CloudError, maybeDone = ''): string {
  if (status === 409 || (maybeDone && isRefused(status))) return message
  return maybeDone ? `${message}\n${maybeDone}` : `${titleOf(tbname)} 加载失败！\n${message}`
}
