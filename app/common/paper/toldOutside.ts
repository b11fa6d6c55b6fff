import { UNNAMED } from '#model/sign-in.ts'
import type { Column } from '#model/table.ts'
import { da } from '#app/common/data/da.ts'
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

/** The name by which the user signs: none, until he has chosen another one than every account begins with. */
export function signature(): string {
  const { nickname } = da.userInfo
  return nickname && nickname !== UNNAMED ? nickname : ''
}
