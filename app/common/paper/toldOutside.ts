import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'

/**
 * Of people, paper and files say what their cards say: they go from hand to hand. `also` are columns that are wanted
 * besides. Everything stands in the sheet, and in the file that is made of it.
 */
export function toldOutside(
  { sharedAsCards, exportsToo = [], tb_options }: PageData,
  columns: Column[],
  also: string[] = [],
) {
  const names = [...exportsToo, ...also, ...(tb_options?.listMode ?? []).map(({ colname }) => colname)]
  return sharedAsCards ? columns.filter(({ id }) => names.includes(id)) : columns
}
