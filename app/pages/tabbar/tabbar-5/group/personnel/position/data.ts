import {
  bookkeeping,
  checks,
  col,
  empty,
  labelledSlot,
  noPrint,
  editable,
  rows,
  sheet,
  slot,
} from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/** The positions in a company. Each says what its holders may do in the app, what they earn, and when they work. */
export default {
  tbname: 'T_position',
  hiddenFromVisitors: ['permission', 'wage'],
  tb_options: {
    tbname: '职位',
    ...sheet(),
    columns: [
      col('jobName', '职位名称', 'text', {
        funs: [checks.isNotEmpty(), checks.isNoRepeat(), checks.isLength(2, 6)],
      }),
      col('structureName', '所属部组', 'selSupplier', { selTbname: 'T_structure', funs: [checks.isNotEmpty()] }),
      col('jobNumber', '职位编码', 'text', {
        funs: [
          checks.fills('EngCodeNumber', { codeCnName: '职位名称', len: 4 }),
          checks.isNotEmpty(),
          checks.isNoRepeat(),
          checks.isLength(2, 6),
        ],
      }),
      col('supervisorName', '上级名称', 'selSupplier', { selTbname: 'T_position', funs: [checks.isNotEmpty()] }),
      col('permission', '权限管理', 'selArray', {
        ...noPrint,
        selTbname: 'T_position',
        funs: [checks.isNotEmpty()],
      }),
      col('wage', '福利待遇', 'selSupplier', { selTbname: 'T_wage', funs: [checks.isNotEmpty()] }),
      col('attendance', '考勤班次', 'selSupplierArr', { selTbname: 'T_attClass', funs: [checks.isNotEmpty()] }),
      col('jobDescribe', '岗位说明', 'textarea'),
      col('attDescribe', '考勤说明', 'textarea'),
      ...bookkeeping({ images: editable, up_time: editable, uid: false, lid: empty, register_ip: noPrint }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '职位名称', 'jobName'),
      slot('图标', '已用'),
      slot('分类', '所属部组', 'structureName'),
      labelledSlot('其它', '', ''),
      labelledSlot('其它', '职位编码', 'jobNumber'),
      labelledSlot('其它', '上级名称', 'supervisorName'),
      labelledSlot('其它', '岗位说明', 'jobDescribe'),
      labelledSlot('其它', '考勤说明', 'attDescribe'),
      labelledSlot('其它', '更新时间', 'up_time'),
    ],
  },
  defaultData: rows(
    ['jobName', 'structureName', 'jobNumber', 'supervisorName', 'jobDescribe', 'attDescribe'],
    ['董事长', '董事会', 'DSZ', '顶级', '', ''],
    ['总经理', '总经办', 'ZJL', '董事长', '', ''],
    ['厂长', '生产部', 'CZ0', '总经理', '', ''],
    ['主管', '生产部', 'ZG0', '厂长', '', ''],
    ['员工', '生产部', 'YG0', '厂长', '', ''],
  ),
} satisfies TableData
