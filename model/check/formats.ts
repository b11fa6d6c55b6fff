/**
 * Checks of formats, and formulas. No column of our tables uses them: they stay because the stored column settings of a
 * sheet can name them. No page shows `cnName` and `remark`.
 */
import { dayParts, isDay, timeOfDay } from '../dates.ts'
import { evaluate } from '../formula.ts'
import { check, idsOf, isBlank, titlesOf, titlesInCatalogue } from './record.ts'
import { failed, passed } from './result.ts'

const { str } = titlesInCatalogue

/**
 * A blank value passes, since whether a field may be empty is for `isNotEmpty` to decide. The
 * patterns must not get the `g` flag: they are reused, and `test` would then go on from where the
 * last match ended.
 */
const hasEnding = (endings: RegExp) => (value: unknown) => isBlank(value) || endings.test(String(value))
/**
 * Endings count in all small or all capital letters: `b.PNG` passes, `b.Jpg` does not.
 */
const isPicture = hasEnding(/.(jpg|gif|png|JPG|GIF|PNG)$/)
const isSheet = hasEnding(/.(xls|xlsx)$/)

/** 13:04:06 or 130406, but not 13:0406. */
const TIME = /^(\d{1,2})([:：]?)(\d{1,2})\2(\d{1,2})$/

/**
 * 17 digits, then a digit or an x of either case. The older numbers with 15 digits fail.
 */
const ID_NUMBER = /^\d{17}[\dxX]$/

/**
 * `index.ts` merges these entries with those of the other groups into one object, so a key must be
 * unique across all groups: a later group would replace an entry of the same name.
 */
export const formats = {
  checkFile: check({
    cnName: '图片验证',
    remark: '检测后缀名是否为图片格式',
    param: ['str'],
    paramCnName: { str: '图片路径' },
    run: ({ str }) => isPicture(str),
  }),

  checkExcelFile: check({
    cnName: 'Excel文件验证',
    remark: '检测后缀名是否为xls/xlsc',
    param: ['str'],
    paramCnName: { str: '文件路径' },
    run: ({ str }) => isSheet(str),
  }),

  isCardID: check({
    cnName: '身份证验证',
    remark: '检测18位身份证号的格式、地区码和出生日期',
    param: ['str'],
    paramCnName: { str: '身份证号' },
    // Goes from cheap to costly and back: the form is tested first, so that the server is asked
    // only about 18 characters, and the slices below can count on digits.
    async run({ str }, { askQuietly }) {
      if (isBlank(str)) return true
      const number = String(str)
      if (!ID_NUMBER.test(number)) return failed('长度或格式错误', str)
      // A failed request becomes `undefined`, which keeps "no answer" apart from "no such region":
      // the first asks the user to check the network, the second blames the number.
      const reply = await askQuietly({
        tbname: 'T_native',
        matchObj: { 'city.county.countyCode': number.slice(0, 6) },
        projectObj: { provinceName: 1 },
        M_action: 'ChaXun',
      }).catch(() => undefined)
      if (!reply?.data) return failed('验证失败，请检查网络', str)
      if (!reply.data.affectedDocs) return failed('六位地区码错误', str)
      // Characters 7 to 14 are the birthday: 110101199013071234 gives 1990, 13 and 7, and fails
      // because of the month, with `1990-13-7` as data.
      const [year, month, day] = [number.slice(6, 10), number.slice(10, 12), number.slice(12, 14)].map(Number)
      const isBirthday = year! >= 1900 && year! < 3000 && month! >= 1 && month! <= 12 && day! >= 1 && day! <= 31
      return isBirthday ? passed('验证通过', str) : failed('出生日期错误', `${number.slice(6, 10)}-${month}-${day}`)
    },
  }),

  isTime: check({
    cnName: '长时间',
    remark: '检测是否为 如 (13:04:06)格式',
    param: ['str'],
    paramCnName: { str },
    // In 130406 the separator is empty, and `\2` then demands an empty second one, which gives 13,
    // 04 and 06. `hour` is a text, so midnight's "0" still counts as present; it is undefined only
    // if the pattern does not match. The bounds 24 and 60 are included.
    run({ str }) {
      if (isBlank(str)) return true
      const [, hour, , minute, second] = TIME.exec(String(str)) ?? []
      const isTime = hour && Number(hour) <= 24 && Number(minute) <= 60 && Number(second) <= 60
      return isTime ? passed('验证通过', str) : failed('时间格式错误！ps:(13:04:06)', str)
    },
  }),

  isCalculate: check({
    cnName: '公式计算',
    remark: '根据公式字符串(列名中文)替换计算',
    param: ['fa', 'myCol', 'funStr'],
    paramCnName: { str, fa: '主数据', funStr: '公式' },
    fills: 'always',
    // `goods` is the record that `productId` refers to. A page with that column needs the whole
    // record there, not merely its id, and this is tested first to give the more exact message.
    // The formula can then use the columns of both records; without a referred record, it gets
    // only the page's own.
    run({ fa, myCol, funStr }) {
      const goods = myCol?.productId
      const refers = typeof goods === 'object' && goods !== null && !Array.isArray(goods)
      if (myCol && idsOf(fa).includes('productId') && !refers) return failed('计算失败,引用数据不是对象', goods)
      if (!fa?.quote || !funStr || !myCol)
        return failed('计算失败,没有fa.quote,myCol或funStr', [fa?.quote, myCol, funStr])
      const own = { titles: titlesOf(fa), ids: idsOf(fa), record: myCol }
      const referred = { titles: titlesOf(fa.quote), ids: idsOf(fa.quote), record: goods }
      return evaluate(String(funStr), refers ? [own, referred] : [own])
    },
  }),

  isTimeHM: check({
    cnName: '短时间',
    remark: '检测是否为 如 (13:04)格式',
    param: ['str'],
    paramCnName: { str },
    // There is no exception for blank values here, unlike in `isTime`. Whatever cannot be read as
    // a time leaves NaN, and since every comparison with NaN is false, it fails.
    run({ str }) {
      const [hour = NaN, minute = NaN] = timeOfDay(str) ?? []
      const isTime = hour <= 24 && minute <= 60
      return isTime ? passed('验证通过', str) : failed('时间格式错误！ps:(13:04)', str)
    },
  }),

  isDate: check({
    cnName: '短日期',
    remark: '检测是否为 短日期如(2003-12-05)',
    param: ['str'],
    paramCnName: { str },
    // The result tells whether the text is written as a date, and `data` whether that day exists.
    run({ str }) {
      if (isBlank(str)) return true
      const parts = dayParts(str)
      return parts ? passed('验证通过', isDay(...parts)) : failed('日期格式错误！ps:(2023-12-05)', str)
    },
  }),
}
