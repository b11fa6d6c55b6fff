/** The types of values that a column's settings offer. Sheets look for the name 编码(AA01), so it must stay. */

export interface ValueCheck {
  CnName: string
  /** The check and its parameters. Stored column settings have the same text, so its spaces must stay. */
  fun: string
  /** Hints in the inputs that belong to the check: a list for several inputs, a text for one, false if there is none. */
  parameter?: string[] | string | false
}

export interface ValueType {
  name: string
  type?: string
  value: string
  funs: ValueCheck[]
}

const length: ValueCheck = {
  CnName: '指定长度',
  fun: 'isLength(str,  minLength,maxLength)',
  parameter: ['最短', '最长'],
}
const notEmpty: ValueCheck = { CnName: '不能为空', fun: 'isNotEmpty(str)', parameter: false }
const noRepeat: ValueCheck = { CnName: '不允许重复', fun: 'isNoRepeat(str,findArray,datar)', parameter: false }
const formula: ValueCheck = { CnName: '计算公式', fun: 'isCalculate(str,colValue)', parameter: '数量*单价*1.2' }
const range: ValueCheck = {
  CnName: '数字区间',
  fun: 'isNumRange(str, minNum, maxNum)',
  parameter: ['最小值', '最大值'],
}
const period: ValueCheck = {
  CnName: '日期区间',
  fun: 'isCheckTime(myTime,startTime, endTime)',
  parameter: ['yyyy-mm-dd', 'yyyy-mm-dd'],
}

const LETTERS = 'codeNumber(str,datar,len,tableArray)'
const VOUCHER = 'formCodeNumber(str,datar)'
const CUSTOMER = 'supplierCodeNumber(str,datar)'
const OTHER = 'otherNumber(fa,myCol,k3,len)'

const TYPES: ValueType[] = [
  { name: '不限', type: 'noType', value: 'text', funs: [length, notEmpty, noRepeat, formula] },
  { name: '数字', type: 'number', value: 'isNumber(str)', funs: [range, notEmpty, noRepeat, length, formula] },
  { name: '图片', type: 'image', value: 'checkFile(str)', funs: [notEmpty, noRepeat] },
  { name: 'excel文件', type: 'excelFile', value: 'checkExcelFile(str)', funs: [notEmpty, noRepeat] },
  { name: '身份证号', type: 'CardNumber', value: 'isCardID(str)', funs: [notEmpty, noRepeat, length] },
  { name: '时间(13:04:06)', value: 'isTime(str)', funs: [notEmpty, noRepeat] },
  { name: '短时间(13:04)', value: 'isTimeHM(str)', funs: [notEmpty, noRepeat] },
  { name: '短日期(2003-12-05)', value: 'isDate (str)', funs: [period, notEmpty, noRepeat] },
  { name: '长时间(2003-12-05 13:04:06) ', value: 'isDateTime(str)', funs: [period, notEmpty, noRepeat] },
  {
    name: '编码(AA01)',
    value: LETTERS,
    funs: [{ CnName: '字母编码', fun: LETTERS, parameter: ['列名', '编码长度'] }],
  },
  { name: '单据编码10', value: VOUCHER, funs: [{ CnName: '单据编码', fun: VOUCHER }] },
  { name: '客单编码5', value: CUSTOMER, funs: [{ CnName: '客单编码', fun: CUSTOMER }] },
  { name: '其它编码', value: OTHER, funs: [{ CnName: '其它编码', fun: OTHER }] },
]

/** Returns a copy, which the caller may change. */
export const valueTypes = (): ValueType[] =>
  TYPES.map((type) => ({ ...type, funs: type.funs.map((check) => ({ ...check })) }))

/** Labels for the settings of a column that offers the records of another table. */
export const dataSource = () => ({
  source: {
    DataSource: '下拉数据源',
    tbName: '源表名称',
    colName: ['搜索列1', '搜索列2', '搜索列3'],
    goToURL: '跳转添加',
  },
})
