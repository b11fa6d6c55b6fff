/** What records about people choose from. */
import { field } from './columns.ts'
import type { ColumnItem } from './table.ts'

const NATIONS = [
  ...['汉族', '苗族', '彝族', '壮族', '布依族', '侗族', '瑶族', '白族', '土家族', '哈尼族', '哈萨克族', '傣族', '黎族'],
  ...['傈僳族', '佤族', '畲族', '高山族', '拉祜族', '水族', '东乡族', '纳西族', '景颇族', '柯尔克孜族', '土族'],
  ...['达斡尔族', '仫佬族', '羌族', '布朗族', '撒拉族', '毛南族', '仡佬族', '锡伯族', '阿昌族', '普米族', '朝鲜族'],
  ...['塔吉克族', '怒族', '乌孜别克族', '俄罗斯族', '鄂温克族', '德昂族', '保安族', '裕固族', '京族', '塔塔尔族'],
  ...['独龙族', '鄂伦春族', '赫哲族', '门巴族', '珞巴族', '基诺族'],
]

/** Records keep the number as a text, counted from "1". */
export const nations = (): ColumnItem[] => NATIONS.map((name, at) => ({ name, _id: String(at + 1) }))

/** Pictures and colours by sex: woman, man, other, company, unknown. */
export const sexIcon = (): [string[], string[]] => [
  ['sex0.png', 'sex1.png', 'sex2.png', 'sex3.png', 'sex4.png'],
  ['#ff7e96', '#00aaff', '#5a5a5a', '#ffaa00', '#5a5a5a'],
]

/** Where money for a member of staff or a firm goes. */
export const payAccountFields = (): ColumnItem[] => [
  field('机构名', 'payName', '微信/支付宝/银行名'),
  field('户名', 'usName', '真实姓名'),
  field('账号', 'account', '完整账号'),
]
