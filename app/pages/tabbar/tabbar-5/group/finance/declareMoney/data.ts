import {
  bookkeeping,
  checks,
  col,
  labelledSlot,
  locked,
  editable,
  sheet,
  slot,
  typedBefore,
} from '#app/words/columns.ts'
import { applicant, approval, approvalIcons } from '#app/words/approval.ts'
import type { TableData } from '#model/table.ts'

/** Expenses that workers have paid themselves, and claim back from the company. */
export default {
  tbname: 'T_declareMoney',
  icon: approvalIcons(),
  upfileTitle: '请上传单据图片或文件',
  tb_options: {
    tbname: '报销',
    ...sheet(),
    columns: [
      applicant('单位/员工'),
      col('source', '用途', 'autocomplete', { hidden: true, ...typedBefore() }),
      col('type', '类型', 'autocomplete', {
        defaultVal: '自定义',
        source: ['自定义', '采购单', '', ''],
        funs: [checks.isNotEmpty()],
      }),
      col('serialNumber', '流水号', 'text', { ...locked, funs: [checks.fills('formCodeNumber', { ind: 3 })] }),
      col('names', '系列名称', 'text'),
      col('detail', '明细', 'cardArray', { defaultVal: [], cardTbname: 'T_Product' }),
      col('amount', '金额', 'number', { ...locked, defaultVal: 0 }),
      col('discount', '优惠额', 'number', { defaultVal: 0 }),
      col('dueAmount', '实额', 'number', { ...locked, defaultVal: 0 }),
      col('startDate', '申请日期', 'calendar'),
      approval(),
      ...bookkeeping({ files: editable, remark: editable }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '员工', 'supplier'),
      slot('图标', '审核', 'audit'),
      slot('分类', '类型', 'type'),
      labelledSlot('其它', '用途', 'source'),
      labelledSlot('其它', '流水号', 'serialNumber'),
      labelledSlot('其它', '系列名称', 'names'),
      labelledSlot('其它', '金额', 'amount'),
      labelledSlot('其它', '优惠额', 'discount'),
      labelledSlot('其它', '实额', 'dueAmount'),
      labelledSlot('其它', '申请日期', 'startDate'),
    ],
  },
} satisfies TableData
