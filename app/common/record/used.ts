import type { Doc } from '#model/request.ts'

/** Other records build on it. */
export const isUsed = ({ used }: Doc) => String(used) === '1'

/** What somebody hears who tries to change it where it is locked. */
export const whyLocked = (record: Doc) => (isUsed(record) ? '本条记录已经被使用，不能修改。' : '不支持编辑')
