import {
  bookkeeping,
  checks,
  col,
  hiddenAndLocked,
  labelledSlot,
  locked,
  editable,
  sheet,
  slot,
} from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/** The punches: when each worker came and left, from an attendance machine or typed by hand. */
export default {
  tbname: 'T_attData',
  blocksCompanyDeletion: 'N条考勤数据',
  hiddenFromVisitors: ['networkIp '],
  tb_options: {
    tbname: '考勤数据',
    ...sheet(),
    columns: [
      col('jobNum', '工号', 'selSupplier', {
        selTbname: 'T_staff',
        selColNames: ['jobNum', 'name'],
        funs: [checks.isNotEmpty()],
      }),
      col('name', '姓名', 'text', locked),
      col('attTime', '考勤时间', 'calendar', { funs: [checks.isNotEmpty()] }),
      col('machineName', '机器名', 'text', { hidden: true }),
      col('machineNum', '机器号', 'text', { hidden: true }),
      // stored records have the space in this field's name
      col('networkIp ', 'ip地址', 'textarea', hiddenAndLocked),
      ...bookkeeping({ remark: editable }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '姓名', 'name'),
      slot('图标', '已用'),
      slot('分类', '工号', 'jobNum'),
      labelledSlot('其它', '考勤时间', 'attTime'),
      labelledSlot('其它', '机器名', 'machineName'),
      slot('其它', '机器号', 'machineNum'),
    ],
  },
} satisfies TableData
