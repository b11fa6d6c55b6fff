/** The company's name, departments, shareholders, and the firms with which it deals. */
import { rows, sheet } from '../sheet.ts'
import { ago } from '../time.ts'

export const profile = {
  groupname: '纸鸢盒业',
  fullname: '纸鸢盒业加工厂（示例）',
  industry: '纸品包装',
  idea: '把每个盒子都当礼物做',
  telphone: '0755-00000000',
  group_url: 'www.example.com',
  address: '示例路8号2栋3楼',
  city: '广东省深圳市南山区',
}

/**
 * `DELIVERED` and `MONTHLY` have the same value but belong to different fields, `deliveryMethod`
 * and `moneyMethod`, so one cannot stand in for the other.
 */
const DELIVERED = '1001'
const COLLECTED = '1003'
const MONTHLY = '1001'
const CASH = '1002'

/**
 * The first text names the fields, and each row gives its values in that order. A value that does
 * not apply is left empty rather than dropped, or those after it would move into the wrong fields.
 */
const firms = rows(
  'images nickname kind person position sex city address deliveryMethod moneyMethod',
  ['bakery', '云朵烘焙', '坊', '叶小寒', '店长', '0', '深圳市南山区', '示例街12号', DELIVERED, MONTHLY],
  ['tea', '小山茶铺', '有限公司', '江小雪', '采购', '0', '深圳市福田区', '茶叶市场B座218', DELIVERED, MONTHLY],
  ['stationery', '木棉文具', '商行', '唐大暑', '经理', '1', '广州市天河区', '示例大道9号', DELIVERED, CASH],
  ['books', '海盐书店', '', '宋立冬', '店主', '1', '深圳市盐田区', '示例湾3号', COLLECTED, CASH],
  ['toys', '橙子玩具', '工作室', '何清明', '设计师', '0', '东莞市南城街道', '示例创意园7栋', DELIVERED, MONTHLY],
  ['paper', '松针纸业', '有限公司', '范芒种', '业务', '1', '佛山市南海区', '示例工业区6路', DELIVERED, MONTHLY],
  ['colours', '蓝桥油墨', '经营部', '钟夏至', '业务', '0', '东莞市厚街镇', '示例路18号', DELIVERED, CASH],
)

/**
 * Takes the person's fields out of the firm and puts them into `liaisons`. The position in the
 * list supplies the rest: the first firm gets a number ending in 3001 and is 90 days old, the
 * seventh 3007 and 84 days. The numbers have room for one digit, so a tenth firm would get a
 * longer one. The province is put before each city, so every firm has to lie in it.
 */
export const contacts = firms.map(({ kind, person: name, position, sex, city, ...firm }, at) => {
  const telphone = `1300000300${at + 1}`
  const username = `${firm.nickname}${kind}（示例）`
  return {
    ...firm,
    username,
    telphone,
    city: `广东省${city}`,
    liaisons: [{ name, position, sex, telphone, QQ: '' }],
    payAccount: [{ payName: '示例银行', usName: username, account: `0000 300${at + 1}` }],
    register_date: ago(90 - at),
  }
})

/**
 * The figures of the shares depend on each other: 300,000 of 500,000 gives `0.6000`, and 60,000 of
 * 100,000 gives the same for the dividend. Whoever changes one amount must reckon all the ratios
 * again. The colours likewise repeat themselves: `#F6EB61` is `246,235,97`.
 */
export const company = () => [
  sheet('T_structure', 'structureName structureSuperior', ['生产部', '总经办'], ['仓储部', '生产部']),
  { tbname: 'T_groupBook', rows: contacts },
  sheet(
    'T_stock',
    'supplier source type names fund_number dividend_number investment_ratio dividend_ratio startDate',
    ['周立夏', '投资', '个人', '创始股', 300000, 60000, '0.6000', '0.6000', ago(700)],
    ['林小满', '投资', '个人', '技术股', 150000, 30000, '0.3000', '0.3000', ago(700)],
    ['许白露', '投资', '个人', '员工股', 50000, 10000, '0.1000', '0.1000', ago(200)],
  ),
  sheet(
    'T_color',
    'colorCode pantoneC labValue rgbValue cmykValue selfName cnName name',
    ['#F6EB61', '100C', '92,-8,66', '246,235,97', '0,4,61,4', '云朵黄', '浅黄', 'Light Yellow'],
    ['#A4343A', '1807C', '39,46,24', '164,52,58', '0,68,65,36', '封条红', '砖红', 'Brick Red'],
    ['#2C5234', '357C', '31,-21,13', '44,82,52', '46,0,37,68', '茶盒绿', '墨绿', 'Dark Green'],
    ['#A7BCD6', '2113C', '75,-2,-15', '167,188,214', '22,12,0,16', '手账蓝', '雾蓝', 'Mist Blue'],
    ['#C4A484', '4665C', '69,8,21', '196,164,132', '0,16,33,23', '牛皮本色', '浅棕', 'Kraft'],
  ),
]
