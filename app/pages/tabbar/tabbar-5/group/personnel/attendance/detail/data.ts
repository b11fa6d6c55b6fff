/*
 * Describes one worker's line in an attendance sheet, for the form, the list and the printout. The
 * units differ: lateness is in minutes, absence and outside duty in shifts, the rest in days. The
 * three day counts grow stricter: a day with a single punch counts only in `bubbDays`, and one
 * with both punches of a shift but a late arrival also in `validDays`, but not in `goodDays`.
 */
import { bookkeeping, col, labelledSlot, editable, sheet, slot } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/**
 * `printColumns` refers to the ids in `columns`, so a renamed column has to change in both places.
 */
export default {
  tbname: 'T_attendanceDetail',
  printColumns: ['name', 'lateMinute', 'earlyMinute', 'lackDuty', 'vacation', 'bubbDays', 'validDays', 'goodDays'],
  tb_options: {
    tbname: '考勤明细',
    ...sheet(),
    columns: [
      col('productId', '引用ID', 'cardObj', { cardTbname: 'T_staff' }),
      col('unitpriceoption', '小类', 'autocomplete', { defaultVal: '无', source: ['无'] }),
      col('name', '姓名', 'text'),
      col('size', '属性', 'text'),
      col('lateMinute', '迟到分钟', 'number'),
      col('earlyMinute', '早退分钟', 'number'),
      col('lackDuty', '缺勤班数', 'number'),
      col('vacation', '公出班数', 'number'),
      col('bubbDays', '冒泡天数', 'number'), // days with a punch
      col('validDays', '达标天数', 'number'), // days with both punches of a shift
      col('goodDays', '优秀天数', 'number'), // days on which the worker was always on time
      ...bookkeeping({ remark: editable, up_time: editable }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '引用ID', 'productId'),
      slot('图标', '已用'),
      slot('分类'),
      labelledSlot('其它', '小类', 'unitpriceoption'),
      labelledSlot('其它', '姓名', 'name'),
      labelledSlot('其它', '属性', 'size'),
      labelledSlot('其它', '公出班数', 'vacation'),
      labelledSlot('其它', '缺勤班数', 'lackDuty'),
      labelledSlot('其它', '迟到分钟', 'lateMinute'),
      labelledSlot('其它', '早退分钟', 'earlyMinute'),
      labelledSlot('其它', '达标天数', 'validDays'),
      labelledSlot('其它', '优秀天数', 'goodDays'),
    ],
  },
} satisfies TableData
