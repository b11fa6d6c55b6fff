/*
 * Gives the personnel section its title, without columns or list slots.
 */
import type { TableData } from '#model/table.ts'

export default {
  tbname: '',
  tb_options: { tbname: '人事', columns: [], listMode: [] },
} satisfies TableData
