/** The column designer's words: the label of each column attribute and the values it may take. */
const choice = (...items: [name: string, value: unknown][]) => items.map(([name, value]) => ({ name, value }))
const FREE = ' '

type Parameter = string | string[] | false
const fun = (CnName: string, text: string, parameter: Parameter) => ({ CnName, fun: text, parameter })

const notEmpty = fun('不能为空', 'isNotEmpty(str)', false)
const noRepeat = fun('不允许重复', 'isNoRepeat(str,findArray,datar)', false)
const length = fun('指定长度', 'isLength(str,  minLength,maxLength)', ['最短', '最长'])
const formula = fun('计算公式', 'isCalculate(str,colValue)', '数量*单价*1.2')
const dateRange = fun('日期区间', 'isCheckTime(myTime,startTime, endTime)', ['yyyy-mm-dd', 'yyyy-mm-dd'])

/** The texts are stored in column definitions and read back by the check library, blanks included. */
const valueType = [
  { name: '不限', type: 'noType', value: 'text', funs: [length, notEmpty, noRepeat, formula] },
  {
    name: '数字',
    type: 'number',
    value: 'isNumber(str)',
    funs: [fun('数字区间', 'isNumRange(str, minNum, maxNum)', ['最小值', '最大值']), notEmpty, noRepeat, length, formula],
  },
  { name: '图片', type: 'image', value: 'checkFile(str)', funs: [notEmpty, noRepeat] },
  { name: 'excel文件', type: 'excelFile', value: 'checkExcelFile(str)', funs: [notEmpty, noRepeat] },
  { name: '身份证号', type: 'CardNumber', value: 'isCardID(str)', funs: [notEmpty, noRepeat, length] },
  { name: '时间(13:04:06)', value: 'isTime(str)', funs: [notEmpty, noRepeat] },
  { name: '短时间(13:04)', value: 'isTimeHM(str)', funs: [notEmpty, noRepeat] },
  { name: '短日期(2003-12-05)', value: 'isDate (str)', funs: [dateRange, notEmpty, noRepeat] },
  { name: '长时间(2003-12-05 13:04:06) ', value: 'isDateTime(str)', funs: [dateRange, notEmpty, noRepeat] },
  {
    name: '编码(AA01)',
    value: 'codeNumber(str,datar,len,tableArray)',
    funs: [fun('字母编码', 'codeNumber(str,datar,len,tableArray)', ['列名', '编码长度'])],
  },
  { name: '单据编码10', value: 'formCodeNumber(str,datar)', funs: [fun('单据编码', 'formCodeNumber(str,datar)', false)] },
  {
    name: '客单编码5',
    value: 'supplierCodeNumber(str,datar)',
    funs: [fun('客单编码', 'supplierCodeNumber(str,datar)', false)],
  },
  { name: '其它编码', value: 'otherNumber(fa,myCol,k3,len)', funs: [fun('其它编码', 'otherNumber(fa,myCol,k3,len)', false)] },
]

const yesNo = () => choice(['是', true], ['否', false])

export const popupCN = {
  nameMap: {
    name: '列标',
    align: '对齐',
    type: '列类型',
    isEdit: '允许修改',
    isRemove: '允许删除',
    isDefault: '默认值',
    dataConfig: '下拉源',
    candidates: '下拉选项',
    title: '列名',
    width: '列宽',
    id: '表字段',
    isPrint: '允许打印',
    source: '下拉选项',
    readOnly: '只读',
    hidden: '隐藏',
    valueType: '值类型',
    valueCheck: '数值校验',
    defaultVal: '默认值',
  },
  valMap: {
    title: FREE,
    width: FREE,
    isPrint: yesNo(),
    isEdit: yesNo(),
    readOnly: yesNo(),
    hidden: yesNo(),
    id: FREE,
    align: choice(['靠左', 'left'], ['居中', 'center'], ['靠右', 'right']),
    valueType,
    defaultVal: FREE,
    valueCheck: [] as unknown[],
    source: [] as unknown[],
    dataConfig: {
      source: { DataSource: '下拉数据源', tbName: '源表名称', colName: ['搜索列1', '搜索列2', '搜索列3'], goToURL: '跳转添加' },
    },
    items: [
      { name: '否', _id: '1000' },
      { name: '是', _id: '1001' },
    ],
  },
}
