/** What printed paper, files and links say to people who do not work in the company. */
import { UNNAMED } from '#model/sign-in.ts'
import type { Column } from '#model/table.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'

/** In tables of people (`describesPeople`) only the columns that their cards show, and those in `also`. */
export function shownToOutsiders(
  { describesPeople, exportsToo = [], tb_options }: PageData,
  columns: Column[],
  also: string[] = [],
) {
  const names = [...exportsToo, ...also, ...(tb_options?.listMode ?? []).map(({ colname }) => colname)]
  return describesPeople ? columns.filter(({ id }) => names.includes(id)) : columns
}

/** The user's name; empty while it is still the one that every new account gets. */
export function signature(): string {
  const { nickname } = da.userInfo
  return nickname && nickname !== UNNAMED ? nickname : ''
}
