import type { Rights } from '#model/table.ts'
import { places } from '#app/tables.ts'

/**
 * `{ 'look add': '请假 报销' }` lets a position read these tables and add to them. It can also read all other tables,
 * except those with `closedWithoutRight`.
 */
export function rights(tablesByRights: Record<string, string>) {
  const rightsByTable = new Map(
    Object.entries(tablesByRights).flatMap(([allowed, names]) => names.split(' ').map((name) => [name, allowed])),
  )
  return places.flatMap(({ data: { tbname, tb_options } }) => {
    const allowed = rightsByTable.get(tb_options?.tbname ?? '')
    return allowed ? [{ cnName: tb_options!.tbname, tbname, permission: flags(allowed) }] : []
  })
}

const flags = (allowed: string): Rights => ({
  add: allowed.includes('add'),
  del: allowed.includes('del'),
  edit: allowed.includes('edit'),
  look: true,
})
