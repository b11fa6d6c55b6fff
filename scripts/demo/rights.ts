import type { Rights } from '#model/table.ts'
import { places } from '#app/tables.ts'

/** The rights of a position: `{ 'look add': '请假 报销' }` lets it see these two tables and add to them. */
export function rights(levels: Record<string, string>) {
  const levelOf = new Map(
    Object.entries(levels).flatMap(([level, names]) => names.split(' ').map((name) => [name, level])),
  )
  return places.flatMap(({ data: { tbname, tb_options } }) => {
    const level = levelOf.get(tb_options?.tbname ?? '')
    return level ? [{ cnName: tb_options!.tbname, tbname, permission: flags(level) }] : []
  })
}

const flags = (level: string): Rights => ({
  add: level.includes('add'),
  del: level.includes('del'),
  edit: level.includes('edit'),
  look: true,
})
