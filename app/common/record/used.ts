/*
 * Chooses the message for a record that cannot be edited, depending on `isUsed`.
 */
import { isUsed } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'

export const whyLocked = (record: Doc) => (isUsed(record) ? '本条记录已经被使用，不能修改。' : '不支持编辑')
