import { labelledSlot, slot } from './columns.ts'
import type { CardSlot } from '#model/table.ts'

/** The card of a worker's pay: in a pay run, and on his home tab. */
export const payLineSlots = (total: string): CardSlot[] => [
  slot('主图', '图片', 'images'),
  slot('主题', '姓名', 'name'),
  slot('图标', '已用'),
  slot('分类'),
  labelledSlot('其它', '出勤天数', 'bubbDays'),
  labelledSlot('其它', '优秀天数', 'goodDays'),
  labelledSlot('其它', '保底额', 'minimum'),
  labelledSlot('其它', '管理', 'lead'),
  labelledSlot('其它', '计件', 'count'),
  labelledSlot('其它', '计时', 'times'),
  labelledSlot('其它', '业务', 'sales'),
  labelledSlot('其它', '跟单', 'after'),
  labelledSlot('其它', '福利', 'boon'),
  labelledSlot('其它', '补贴', 'subsidy'),
  labelledSlot('其它', '预借', 'lend'),
  labelledSlot('其它', '考勤', 'attendance'),
  labelledSlot('其它', '上期余额', 'lastSurplus'),
  labelledSlot('其它', total, 'amount'),
]
