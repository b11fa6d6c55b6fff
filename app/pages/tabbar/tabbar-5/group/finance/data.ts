import { departmentMenu } from '#app/words/menus.ts'
import type { TableData } from '#model/table.ts'

export default {
  tbname: '',
  tb_options: { tbname: '财务', columns: [], listMode: [] },
  drawerData: departmentMenu(),
} satisfies TableData
