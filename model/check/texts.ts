/** Makes texts of other values: dates, durations, amounts. No column uses the functions for pinyin yet. */
import { capitals } from '../capitals.ts'
import { isMobileNumber, phoneOf } from '../phone.ts'
import { formatDate } from '../dates.ts'
import { initialsOf, pinyinOf, readingOf, withPinyin } from '../pinyin.ts'
import { check, idsOf, titlesOf, titlesInCatalogue } from './record.ts'
import { failed, passed } from './result.ts'

const { str, fa, myCol } = titlesInCatalogue

export const texts = {
  formatDate: check({
    cnName: '日期格式化',
    remark: '时间戳转日期时间格式，根据(YY-MM-DD hh:mm:ss 日期大写，时间小写)格式返回，格式可以自己组合',
    param: ['str', 'forStr'],
    paramCnName: { str, forStr: '格式类型串' },
    run: ({ str, forStr }) => formatDate(str, forStr),
  }),

  isphone: check({
    cnName: '手机号',
    remark: '验证手机号',
    param: ['str'],
    paramCnName: { str },
    run: ({ str }) => (isMobileNumber(phoneOf(str)) ? passed('验证通过', str) : failed('格式有误', str)),
  }),

  /** The letters over a sheet's columns: 1 is A, 27 is AA. */
  Convert26: check({
    cnName: '10转26进制',
    remark: '将10进制转26进制',
    param: ['str'],
    paramCnName: { str },
    run({ str }) {
      let letters = ''
      for (let rest = Math.floor(Number(str)); rest > 0; rest = Math.floor((rest - 1) / 26))
        letters = String.fromCharCode(65 + ((rest - 1) % 26)) + letters
      return letters
    },
  }),

  /** The last second counts in full: from 0:00:00 to 23:59:59 is a whole day. */
  calDayHour: check({
    cnName: '计算日期区间的天时分数',
    remark: '计算日期区间的天时分数',
    param: ['startTime', 'endTime', 'fa', 'myCol'],
    paramCnName: { startTime: '开始时间', endTime: '结束时间', fa, myCol },
    fills: 'always',
    run({ startTime, endTime }) {
      const [start, end] = [Number(startTime), Number(endTime)]
      if (!start || !end || start > end) return failed('转换失败,开始或结束时间为空或0', '')
      const length = end - start
      // A form fills in the present time, but does not show its seconds. So from 9:00:17 to 10:00:00 is one hour. If
      // start and end have the same seconds, `length` is right as it is.
      const minutes = Math.floor((length % 60_000 ? length + (start % 60_000) + 1000 : length) / 60_000)
      const parts = [
        [Math.floor(minutes / 1440), '天'],
        [Math.floor(minutes / 60) % 24, '小时'],
        [minutes % 60, '分钟'],
      ]
      return passed('验证通过', parts.map(([count, unit]) => (count ? `${count}${unit}` : '')).join(''))
    },
  }),

  numToChinese: check({
    cnName: '数字转人民币大写',
    remark: '数字转人民币大写',
    param: ['codeCnName', 'fa', 'myCol'],
    paramCnName: { codeCnName: '转换列名', fa, myCol },
    fills: 'always',
    run({ codeCnName, fa, myCol }) {
      const field = idsOf(fa)[titlesOf(fa).indexOf(codeCnName)]
      if (!field) return failed('转换失败，列不存在', '')
      const text = capitals(myCol?.[field])
      return text ? passed('转换成功', text) : failed('转换失败', '')
    },
  }),

  chineseToInitials: check({
    cnName: '中文首拼大写',
    remark: '将中文拼音首拼大写',
    param: ['str'],
    paramCnName: { str },
    run: ({ str }) => withPinyin(() => initialsOf(str)),
  }),

  chineseToPinYin: check({
    cnName: '中文转拼音',
    remark: '中文转拼音',
    param: ['str'],
    paramCnName: { str },
    run: ({ str }) => withPinyin(() => pinyinOf(str)),
  }),

  arraySearch: check({
    cnName: '拼音首字母',
    remark: '获取每个拼音的第一个字母',
    param: ['l1', 'l2'],
    paramCnName: { l1: '', l2: '' },
    run: ({ l1 }) => withPinyin(() => readingOf(l1) || (false as const)),
  }),
}
