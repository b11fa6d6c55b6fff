import {
  bookkeeping,
  checks,
  col,
  empty,
  labelledSlot,
  locked,
  editable,
  rows,
  sheet,
  slot,
} from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/** The departments of a company. Each of them has a superior department, except the topmost. */
export default {
  tbname: 'T_structure',
  tb_options: {
    tbname: '部组',
    ...sheet(),
    columns: [
      col('structureName', '部组名称', 'text', {
        funs: [checks.isNotEmpty(), checks.isNoRepeat(), checks.isLength(2, 6)],
      }),
      col('structureNumber', '部组编码', 'text', {
        ...locked,
        funs: [
          checks.fills('EngCodeNumber', { codeCnName: '部组名称', len: 4 }),
          checks.isNotEmpty(),
          checks.isNoRepeat(),
          checks.isLength(2, 6),
        ],
      }),
      col('structureSuperior', '上级部组', 'selSupplier', { selTbname: 'T_structure', funs: [checks.isNotEmpty()] }),
      ...bookkeeping({ images: editable, up_time: editable, uid: false, lid: empty }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '部组名称', 'structureName'),
      slot('图标', '已用'),
      slot('分类', '上级部组', 'structureSuperior'),
      labelledSlot('其它', '部组编码', 'structureNumber'),
      labelledSlot('其它', '上级部组', 'structureSuperior'),
      labelledSlot('其它', '更新时间', 'up_time'),
    ],
  },
  // "A" in place of a superior department marks the topmost one
  defaultData: rows(
    ['structureName', 'structureNumber', 'structureSuperior'],
    ['董事会', 'DSH0', 'A'],
    ['总经办', 'ZJB', '董事会'],
    ['业务部', 'YWB', '总经办'],
    ['财务部', 'CWB', '总经办'],
    ['人事部', 'RSB', '总经办'],
  ),
} satisfies TableData
