/** Printed paper, files and links go to people outside the company: private data must not stand there. */
import { UNNAMED } from '#model/sign-in.ts'
import type { Column } from '#model/table.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'

/** If a table describes people, outsiders see only the columns on its cards, and those that are named for export. */
export function withoutPrivateColumns(
  { describesPeople, exportsToo = [], tb_options }: PageData,
  columns: Column[],
  exportedOnLines: string[] = [],
) {
  const names = [...exportsToo, ...exportedOnLines, ...(tb_options?.listMode ?? []).map(({ colname }) => colname)]
  return describesPeople ? columns.filter(({ id }) => names.includes(id)) : columns
}

/** The user's name; empty while it is still the one that every new account gets. */
export function signature(): string {
  const { nickname } = da.userInfo
  return nickname && nickname !== UNNAMED ? nickname : ''
}
