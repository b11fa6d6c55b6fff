import { slot } from './columns.ts'
import type { CardSlot } from '#model/table.ts'

/** A line of a pay run as a card. The home tab also shows the predicted pay on it. */
export const payLineSlots = (total: string): CardSlot[] => [
  slot('主图', '图片', 'images'),
  slot('主题', '姓名', 'name'),
  slot('图标', '已用', ''),
  slot('分类', '', ''),
  slot('其它', '出勤天数', 'bubbDays', true),
  slot('其它', '优秀天数', 'goodDays', true),
  slot('其它', '保底额', 'minimum', true),
  slot('其它', '管理', 'lead', true),
  slot('其它', '计件', 'count', true),
  slot('其它', '计时', 'times', true),
  slot('其它', '业务', 'sales', true),
  slot('其它', '跟单', 'after', true),
  slot('其它', '福利', 'boon', true),
  slot('其它', '补贴', 'subsidy', true),
  slot('其它', '预借', 'lend', true),
  slot('其它', '考勤', 'attendance', true),
  slot('其它', '上期余额', 'lastSurplus', true),
  slot('其它', total, 'amount', true),
]
