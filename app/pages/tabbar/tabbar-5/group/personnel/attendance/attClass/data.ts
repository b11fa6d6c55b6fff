import { bookkeeping, col, digits, empty, hours, labelledSlot, rows, sheet, slot } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

export default {
  tbname: 'T_attClass',
  tb_options: {
    tbname: '考勤班次',
    ...sheet(),
    columns: [
      col('name', '名称', 'text'),
      col('start', '起始', 'text', hours),
      col('end', '结束', 'text', hours),
      // only shown: neither pay nor attendance is worked out from it
      col('duration', '班时设定', 'text', hours),
      col('upStart', '上班开始', 'text', hours),
      col('upEnd', '上班截止', 'text', hours),
      col('downStart', '下班开始', 'text', hours),
      col('downEnd', '下班截止', 'text', hours),
      // a worker who comes late, or leaves early, by no more than these minutes still counts as punctual
      col('lateMinute', '迟到分钟', 'text', digits),
      col('earlyMinute', '早退分钟', 'text', digits),
      // if a worker has not punched in or out, these minutes count as late or early
      col('lateMinuteNo', '上班缺卡记迟到', 'text', digits),
      col('earlyMinuteNo', '上班缺卡记早退', 'text', digits),
      ...bookkeeping({ uid: false, lid: empty }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '名称', 'name'),
      slot('图标', '已用'),
      slot('分类'),
      labelledSlot('其它', '起始', 'start'),
      labelledSlot('其它', '结束', 'end'),
      labelledSlot('其它', '班时设定', 'duration'),
      labelledSlot('其它', '上班开始', 'upStart'),
      labelledSlot('其它', '上班截止', 'upEnd'),
      labelledSlot('其它', '下班开始', 'downStart'),
      labelledSlot('其它', '下班截止', 'downEnd'),
      labelledSlot('其它', '迟到分钟', 'lateMinute'),
      labelledSlot('其它', '早退分钟', 'earlyMinute'),
      labelledSlot('其它', '上班缺卡记迟到', 'lateMinuteNo'),
      labelledSlot('其它', '上班缺卡记早退', 'earlyMinuteNo'),
    ],
  },
  defaultData: rows(
    [
      'name',
      'start',
      'end',
      'duration',
      'upStart',
      'upEnd',
      'downStart',
      'downEnd',
      'lateMinute',
      'earlyMinute',
      'lateMinuteNo',
      'earlyMinuteNo',
    ],
    ['早班', '8:00', '12:00', '4:00', '6:00', '10:00', '10:01', '12:30', 10, 10, 120, 120],
    ['中班', '14:00', '18:00', '4:00', '13:00', '16:00', '16:01', '18:30', 10, 10, 120, 120],
    ['晚班', '19:00', '22:00', '3:30', '18:31', '21:00', '21:01', '5:59', 10, 10, 120, 120],
    ['保安班', '7:30', '17:30', '12:00', '6:00', '12:00', '12:01', '5:59', 10, 10, 120, 120],
  ),
} satisfies TableData
