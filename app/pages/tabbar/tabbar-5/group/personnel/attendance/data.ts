/*
 * Describes the form and the list of the monthly attendance sheets, and holds the shifts to fall
 * back on. The edit page proposes last month with a matching name, and fetches the lines in
 * `detail` from the server for the chosen month. In both shifts the period for punching out opens
 * one minute after the one for punching in closes, at 10:01 and at 16:01, so one punch cannot
 * count as both.
 */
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

/**
 * Shared by the three sums, so that they start at 0 and the user neither sees nor edits them.
 */
const hiddenSum = { ...hiddenAndLocked, defaultVal: 0 }
/**
 * Up to 10 minutes late or early still counts as punctual. A missing punch adds 0 minutes here,
 * while the ready-made shifts in `T_attClass` add 120.
 */
const minutes = { lateMinute: '10', earlyMinute: '10', lateMinuteNo: '0', earlyMinuteNo: '0' }

/** The attendance sheets, with a line for each worker who was at work in the month. The pay run reads them. */
export default {
  tbname: 'T_attendance',
  hiddenFromVisitors: ['telphone', 'residence'],
  linesNameBy: 'jobNum',
  // a worker has these shifts if his position names no others
  attType: [
    {
      name: '早班',
      start: '8:00',
      end: '12:00',
      duration: '4:00',
      upStart: '6:00',
      upEnd: '10:00',
      downStart: '10:01',
      downEnd: '12:30',
      ...minutes,
    },
    {
      name: '连班',
      start: '14:00',
      end: '22:00',
      duration: '3:30',
      upStart: '13:00',
      upEnd: '16:00',
      downStart: '16:01',
      downEnd: '23:59',
      ...minutes,
    },
  ],
  tb_options: {
    tbname: '考勤',
    ...sheet(),
    columns: [
      col('supplier', '部组名称', 'selSupplier', { selTbname: 'T_structure', funs: [checks.isNotEmpty()] }),
      col('salaryDate', '统计月', 'calendar', { isMonth: true, defaultVal: 1000 }),
      col('type', '类别', 'autocomplete', { defaultVal: '考勤机', source: ['考勤机', '自定义'] }),
      col('serialNumber', '流水号', 'text', { ...locked, funs: [checks.fills('formCodeNumber', { ind: 3 })] }),
      col('names', '考勤名称', 'text', { defaultVal: '9月考勤' }),
      col('detail', '明细', 'cardArray', {
        defaultVal: [],
        cardTbname: 'T_attData',
        placeholder: '选择部组名称后，自动生成全体员工的考勤',
      }),
      col('amount', '总金额', 'number', hiddenSum),
      col('discount', '差额', 'number', hiddenSum),
      col('dueAmount', '实额', 'number', hiddenSum),
      ...bookkeeping({ remark: editable, up_time: editable }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '部组名称', 'supplier'),
      slot('图标', '已用'),
      slot('分类', '类别', 'type'),
      labelledSlot('其它', '统计月', 'salaryDate'),
      labelledSlot('其它', '流水号', 'serialNumber'),
      labelledSlot('其它', '考勤名称', 'names'),
      labelledSlot('其它', '明细', 'detail'),
      labelledSlot('其它', '总金额', 'amount'),
      labelledSlot('其它', '差额', 'discount'),
      labelledSlot('其它', '实额', 'dueAmount'),
    ],
  },
} satisfies TableData
