import { bookkeeping, empty, field, noDefault, editable } from './columns.ts'
import type { Column, ColumnItem } from '#model/table.ts'

const NATIONS = `
  汉族 苗族 彝族 壮族 布依族 侗族 瑶族 白族 土家族 哈尼族 哈萨克族 傣族 黎族 傈僳族 佤族
  畲族 高山族 拉祜族 水族 东乡族 纳西族 景颇族 柯尔克孜族 土族 达斡尔族 仫佬族 羌族 布朗族
  撒拉族 毛南族 仡佬族 锡伯族 阿昌族 普米族 朝鲜族 塔吉克族 怒族 乌孜别克族 俄罗斯族 鄂温克族
  德昂族 保安族 裕固族 京族 塔塔尔族 独龙族 鄂伦春族 赫哲族 门巴族 珞巴族 基诺族
`
  .trim()
  .split(/\s+/)

/** Records store the number of the nation in this list, as a text: "1" is 汉族. */
export const nations = (): ColumnItem[] => NATIONS.map((name, at) => ({ name, _id: String(at + 1) }))

/** Icons and their colours: for a woman, a man, another sex, a company, and an unknown sex. */
export const sexIcon = (): [string[], string[]] => [
  ['sex0.png', 'sex1.png', 'sex2.png', 'sex3.png', 'sex4.png'],
  ['#ff7e96', '#00aaff', '#5a5a5a', '#ffaa00', '#5a5a5a'],
]

export const payAccountFields = (): ColumnItem[] => [
  field('机构名', 'payName', '微信/支付宝/银行名'),
  field('户名', 'usName', '真实姓名'),
  field('账号', 'account', '完整账号'),
]

/** The misspelt `certifyNmu`, and `CertifyNmu` in `skillFields`, stay: stored staff records and resumes have them. */
export const identityFields = (): ColumnItem[] => [
  field('证件名', 'name', '输入证件类型，如“身份证”'),
  field('证件号', 'certifyNmu', '输入完整证件号'),
  field('地址', 'address', '完整地址'),
]
export const skillFields = (): ColumnItem[] => [
  field('证件名', 'name', '输入学历证件名'),
  field('证件号', 'CertifyNmu', '输入完整证件号'),
  field('日期', 'dates', '输入结业日期'),
]
export const careerFields = (): ColumnItem[] => [
  field('起始', 'starDate', '输入开始日期'),
  field('结束', 'endDate', '输入结束日期'),
  field('单位', 'groupName', '输入单位名称'),
  field('职务', 'positionName', '输入职务名称'),
]

/** The last columns of staff records and resumes: pictures and files, and others that users don't see. */
export const personBookkeeping = (differences: Parameters<typeof bookkeeping>[0]): Column[] =>
  bookkeeping({
    images: editable,
    files: editable,
    uid: { title: '用户ID', defaultVal: ' ' },
    lid: empty,
    vis_d: { ...noDefault, isPrint: true },
    a_ids: false,
    p_ids: false,
    register_ip: false,
    ...differences,
  })
