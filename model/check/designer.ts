/** No page calls `guide` or `objArrToExcel`. They stay because stored column settings of a sheet may name them. */
import { check } from './record.ts'
import { failed, passed } from './result.ts'

/** A function's name, its call, and hints for values. Pages take such texts from `app/words/value-types.ts` instead. */
type Offer = [CnName: string, fun: string, parameter?: string | string[]]

/**
 * `guide` returns this list for `condition` 0. The calls are plain texts to be shown; nothing here
 * parses or runs them.
 */
const valueTypes: Offer[] = [
  ['数字', 'isNumber(str)'],
  ['身份证号', 'isCardID(str)', ['18位']],
  ['图片', 'checkFile(str)'],
  ['excel文件', 'checkExcelFile(str)'],
  ['时间(13:04:06)', 'isTime(str)'],
  ['短时间(13:04)', 'isTimeHM(str)'],
  ['短日期(2003-12-05)', 'isDate (str)'],
  ['长时间(2003-12-05 13:04:06) ', 'isDateTime(str)'],
  ['手机号', 'isphone(str)'],
]

/**
 * `guide` returns this list for `condition` 1. Hints stand for values that a person types, not for
 * `str`: `isNumRange` has two, for `minNum` and `maxNum`. A hint may also be a single text, as for
 * the formula, so a reader of `parameter` must expect both forms.
 */
const valueChecks: Offer[] = [
  ['数字区间', 'isNumRange(str, minNum, maxNum)', ['最小值', '最大值']],
  ['日期区间', 'isCheckTime(str,startTime, endTime)', ['开始yyyy-mm-dd', '结束yyyy-mm-dd']],
  ['指定长度', 'isLength(str,minLength,maxLength)', ['最小值', '最大值']],
  ['不能为空', 'isNotEmpty(str)'],
  ['不允许重复', 'isNoRepeat(str,findArray,zuvEvt)'],
  ['计算公式', 'isCalculate(fa,formula)', '请输入不含等号的公式。'],
  ['字母编码', 'EngCodeNumber(str,zuvEvt,len,tableArray)', ['列名', '编码长度']],
  ['单据编码', 'formCodeNumber(str,zuvEvt)', ['表名', '编码长度']],
  ['客单编码', 'supplierCodeNumber(str,zuvEvt)', ['表名', '编码长度']],
  ['其它编码', 'jobNumber(fa,myCol,k3,len)'],
]

/**
 * `guide` returns this list for `condition` 2.
 */
const tools: Offer[] = [
  ['为空', 'isEmpty(str)'],
  ['将10进制转26进制', 'Convert26(num)'],
  ['将26进制转10进制', 'ConvertNum(str)'],
  ['中文首拼大写', 'chineseToInitials(str)'],
  ['中文转拼音', 'chineseToPinYin(l1)'],
  ['云查找字符串', 'callFun(zuvEvt)'],
  ['小数精确度（maxL：整数部分长度，maxF：小数部分长度）', 'isMaxLengthForDouble(str, maxL, maxF)'],
  ['最小日期', 'isMinDate(date, minDate)'],
  ['最大日期', 'isMaxDate(date, maxDate)'],
  ['超出隐藏截取', 'spliceStr(str,len)'],
  ['数组是否有重复元素', 'isDuplicate(elementArray)'],
  ['是否在数组内', 'in_array(needle, haystack)'],
  ['去掉左右空格', 'trim(str)'],
  ['获得当前长时间 (2003-12-05 13:04:06)', 'CurentTime()'],
  ['获得当前年月', 'CurentYearMonth()'],
  ['日期格式化 (2003-12-05 13:04:06)', 'formatDate(value,forStr)'],
  ['获得当前长时间 (2003-12-05 13:04:06)', 'CurentTime()'],
  ['获得表列名含中文', 'TableRemark(tbName)'],
  ['base64转Blob', ' base64ToBlob(b64data, contentType, sliceSize)'],
  ['blob转base64', 'blobToBase64(blob)'],
  ['base64转文件', 'base64toFile(dataurl, filename)'],
  ['url转Base64', 'urlToBase64(url, callback)'],
  ['json储存为文件', 'downloadJson(filename, text)'],
  ['生成不重复的id', 'genID(length)'],
]

/**
 * The order of these three lists is the meaning of `condition`, so a new list belongs at the end.
 * An offer without hints gets an empty text, which gives every entry the same three keys.
 */
const lists = [valueTypes, valueChecks, tools].map((offers) =>
  offers.map(([CnName, fun, parameter = '']) => ({ CnName, fun, parameter })),
)

/**
 * The keys are the names under which `checkNamed` finds these functions, so renaming one cuts off
 * the settings that mention it.
 */
export const designer = {
  guide: check({
    cnName: '函数',
    remark: '获取所有函数名及参数名',
    param: ['condition'],
    // A `condition` that is missing or beyond 2 finds no list and gets the failure, whose message
    // counts the lists itself. The caller receives a copy: the lists are made once and shared, so
    // a change to the original would show up in later calls.
    run({ condition }) {
      const list = lists[condition]
      return list
        ? passed('获取成功', structuredClone(list))
        : failed(
            `获取失败，只有${lists.length}条记录`,
            '记录设置表需要的 0.值类型；1.值校验；2.其它工具函数 3.表头设定...',
          )
    },
  }),

  objArrToExcel: check({
    cnName: 'H5对象组转excel',
    remark: '将对象组转excel保存到本地，调试用',
    param: ['filename', 'objArr'],
    paramCnName: { filename: '文件名', objArr: '对象数组' },
    async run(_, { tell }) {
      tell('仅H5可用')
    },
  }),
}
