/** Checks of a value against bounds, and against other values. */
import { chinaParts, now } from '../clock.ts'
import { dayParts, formatDate, timeOf } from '../dates.ts'
import { asStored } from '../numbers.ts'
import { check, idsOf, isBlank, ownerFilter, titlesInCatalogue } from './record.ts'
import { failed, passed } from './result.ts'

const { str } = titlesInCatalogue

export const limits = {
  isEmpty: check({
    cnName: '为空判断',
    remark: '为空字符串  返回true',
    param: ['str'],
    paramCnName: { str },
    // Gives a plain boolean, where true means blank. White space alone is blank, the number 0 is
    // not.
    run: ({ str }) => isBlank(str),
  }),

  isNotEmpty: check({
    cnName: '不能为空',
    remark: '为空字符串  返回false',
    param: ['str'],
    paramCnName: { str },
    run: ({ str }) => (isBlank(str) ? failed('不能为空', str) : passed('非空验证通过', str)),
  }),

  isNumber: check({
    cnName: '数字',
    remark: '判断是否为数字类型',
    param: ['str'],
    paramCnName: { str },
    // `Number` reads the whole text, so 12a fails, while 0xff and -1.5e3 with spaces around it
    // pass.
    run({ str }) {
      if (isBlank(str)) return true
      return Number.isNaN(Number(str)) ? failed('请输入数字', str) : passed('数字验证通过', str)
    },
  }),

  isNumRange: check({
    cnName: '数值区间',
    remark: '限定数字最小值，最大值) ',
    param: ['str', 'minNum', 'maxNum'],
    paramCnName: { str, minNum: '最小值', maxNum: '最大值' },
    // A blank bound leaves that side open, and the bounds themselves pass. `parseFloat` reads only
    // the beginning: 12abc counts as 12 and fails a minimum of 20. A text without a number gives
    // NaN, which is neither below nor above a bound, so it passes; `isNumber` is the check that
    // refuses it.
    run({ str, minNum, maxNum }) {
      if (isBlank(str)) return passed('为空，取消判断', str)
      const number = Number.parseFloat(String(str))
      const isOut = (!isBlank(minNum) && number < Number(minNum)) || (!isBlank(maxNum) && number > Number(maxNum))
      return isOut ? failed(`请输入 ${minNum ?? ''}~${maxNum ?? ''}之间的值`, str) : passed('验证通过', str)
    },
  }),

  isLength: check({
    cnName: '长度区间',
    remark: '限定输入字符数) ',
    param: ['str', 'minLength', 'maxLength'],
    paramCnName: { str, minLength: '最小值', maxLength: '最大值' },
    async run({ str, minLength, maxLength }) {
      if (isBlank(str)) return true
      // Only texts have a length here. A number gets NaN, which is never outside a range, so
      // 1234567 passes 2 to 6.
      const message = wrongLength(typeof str === 'string' ? str.length : NaN, Number(minLength), Number(maxLength))
      return message ? failed(message, str) : passed('验证通过', str)
    },
  }),

  isMinDate: check({
    cnName: '最早日期',
    remark: '限定日期不能早于最小值) ',
    param: ['str', 'minDate'],
    paramCnName: { str, minDate: '最小日期' },
    run({ str, minDate }) {
      if (isBlank(str)) return true
      // Whole days are compared, not moments: 23:00 on 4 June is too early for a minimum of 01:00
      // on 5 June, but 00:30 on 5 June would pass.
      return dayOf(str) < dayOf(minDate) ? failed(`日期不能早于 ${dayText(minDate)}`, str) : passed('验证通过', str)
    },
  }),

  isMaxDate: check({
    cnName: '最新日期',
    remark: '限定日期不能晚于最新日期) ',
    param: ['str', 'maxDate'],
    paramCnName: { str, maxDate: '最新日期' },
    run({ str, maxDate }) {
      if (isBlank(str)) return true
      return dayOf(str) > dayOf(maxDate) ? failed(`日期不能晚于 ${dayText(maxDate)}`, str) : passed('验证通过', str)
    },
  }),

  isNoRepeat: check({
    cnName: '不允许重复',
    remark: '判断数组和数据量是否有重复值 ',
    param: ['str', 'findArray', 'fa', 'ind', 'myCol'],
    paramCnName: { str, findArray: '当前数组', fa: '主表配置数据', ind: '列名下标', myCol: '主数据' },
    async run({ str, findArray, fa, ind, myCol }, app) {
      if (isBlank(str)) return passed('为空，取消判断', str)
      // Five rows are enough to decide: at most one of them is the record itself, so any other
      // shows the repeat.
      const found = await app.zuvData(
        {
          datar: {
            tbname: fa.tbname,
            matchObj: {
              [idsOf(fa)[ind]!]: asStored(fa.tb_options?.columns?.[ind] ?? {}, str),
              ...ownerFilter(fa, app),
            },
            projectObj: { vis_d: 0 },
            M_action: 'ChaXun',
            page: 1,
            pageSize: 5,
          },
          isLoad: 'loading',
          list: [],
        },
        'check-isNoRepeat',
      )
      // The stored version of the edited record does not count as a repeat. A new record has no
      // `_id`, so every row found counts as another one.
      const others = (found || []).filter((row: { _id: string }) => row._id !== myCol?._id)
      if (others.length) return failed(myCol?._id ? '不能重复' : '不能重复2', str)
      // Rows that are edited together may not be stored yet, so the server cannot know them.
      // `findArray` includes the edited value itself, hence one match is allowed. Comparing as
      // texts makes 5 and "5" alike.
      const alike = (findArray || []).filter((value) => String(value) === String(str))
      return alike.length > 1 ? failed('不能重复', str) : passed('验证通过', str)
    },
  }),

  isCheckTime: check({
    cnName: '日期区间',
    remark: '限定输入的日期区间(yyyy-mm-dd)',
    param: ['str', 'startTime', 'endTime'],
    paramCnName: { str, startTime: '开始日期', endTime: '结束日期' },
    // One day that cannot be read makes the sum NaN, and the check passes without judging: so it
    // does for an empty first day or a time given as a number. Both end days belong to the range.
    run({ str, startTime, endTime }) {
      const [day, start, end] = [str, startTime, endTime].map(writtenDay) as [number, number, number]
      const isOut = day < start || day > end
      const isJudged = !Number.isNaN(day + start + end)
      return isJudged && isOut ? failed(`请选择:(${startTime}~${endTime})之间的日期`, str) : passed('验证通过', str)
    },
  }),
}

/**
 * Returns the message, or an empty text if the length is fine. Equal bounds above 0 demand exactly
 * that length, and 0 with 0 sets no limit.
 */
function wrongLength(length: number, min: number, max: number) {
  if (min === max && max > 0) return length === max ? '' : `请输入${max}位以内字符`
  if (min < max && max > 0) return length < min || length > max ? `字数介于 ${min}~${max} 个` : ''
  // Written with `!`, so that a bound that is not a number is reported as well: NaN >= 0 is false.
  // 6 with 2 and -1 with 0 also end here.
  return min > max || !(min >= 0) || !(max >= 0) ? '区间参数错误' : ''
}

/**
 * `Date.UTC` counts months from 0. The result serves only for comparing days; a day that does not
 * exist rolls over, so 2003-02-30 equals 2 March.
 */
const dayNumber = ([year, month, day]: [number, number, number]) => Date.UTC(year, month - 1, day)

/** Only texts like 2025-06-05 are compared. */
function writtenDay(value: unknown) {
  // A text such as 2025/6/5 gives NaN, and so does a month outside 1 to 12, which `Date.UTC` would
  // otherwise carry into another year.
  const parts = typeof value === 'string' && value.includes('-') ? dayParts(value) : undefined
  return parts && parts[1] >= 1 && parts[1] <= 12 ? dayNumber(parts) : NaN
}

/**
 * A written day is taken as it stands. Anything else becomes a moment first, and its day is the
 * one in China: 01:00 there on 5 June is still 4 June in UTC, but counts as the 5th.
 */
function dayOf(value: unknown) {
  const parts = dayParts(value)
  if (parts) return dayNumber(parts)
  const { year, month, day } = chinaParts(value === 'now' ? now() : timeOf(value))
  return dayNumber([year, month, day])
}

/**
 * A bound given as text appears in the message as it was typed, even `now`.
 */
const dayText = (bound: string | number) => (typeof bound === 'number' ? formatDate(bound, 'YYYY-MM-DD').data : bound)
