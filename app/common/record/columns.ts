import { idsOf } from '#model/check/record.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'

export { idsOf, titlesOf } from '#model/check/record.ts'

export const columnsOf = (fa: PageData) => fa.tb_options?.columns ?? []

export const nameField = (fa: PageData): string => fa.nameColumn ?? idsOf(fa)[0]!

/**
 * Removes the full stop at the end of a dictated name or staff number, and the space at the end of a pasted one:
 * 白鹭茶行。 would be another customer than 白鹭茶行.
 */
export function tidied(fa: PageData, { id, funs }: Column, value: unknown) {
  const isUnique = id === nameField(fa) || funs?.some(({ name }) => name === 'isNoRepeat')
  return isUnique && typeof value === 'string' ? value.trim().replace(/。+$/, '') : value
}
