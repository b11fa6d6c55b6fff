import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'

/** Of people, paper and files tell only what cards show: they go from hand to hand. `also` names more columns. */
export function toldOutside(
  { sharedAsCards, exportsToo = [], tb_options }: PageData,
  columns: Column[],
  also: string[] = [],
) {
  const names = [...exportsToo, ...also, ...(tb_options?.listMode ?? []).map(({ colname }) => colname)]
  return sharedAsCards ? columns.filter(({ id }) => names.includes(id)) : columns
}
