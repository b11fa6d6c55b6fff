/** The goods with their stock at the beginning of the books, and the deliveries that have added to it since. */
import { rows, sheet, voucher } from '../sheet.ts'
import { ago } from '../time.ts'

const STOCKED = '1'

const boughtLines = (...lines: unknown[][]) => rows('productId quantity unitPrice', ...lines)

/**
 * Listed from the oldest to the newest. Each `productId` here is the name of a product in
 * `T_Product` below, so renaming one there means renaming it here too.
 */
const arrivals = [
  voucher(
    '卡纸一',
    '松针纸业',
    '卡纸补货',
    ago(52, '10:20'),
    boughtLines(['白卡纸', 3000, 1.18], ['灰板纸', 400, 3.2]),
  ),
  voucher('油墨一', '蓝桥油墨', '油墨', ago(47, '15:05'), boughtLines(['大豆油墨', 12, 58])),
  voucher('牛皮纸', '松针纸业', '牛皮纸补货', ago(29, '9:40'), boughtLines(['牛皮纸', 2600, 0.7]), { discount: 20 }),
  voucher(
    '特种纸',
    '松针纸业',
    '拼图盒用纸',
    ago(17, '11:15'),
    boughtLines(['灰板纸', 500, 3.15], ['珠光纸', 200, 2.6]),
  ),
  voucher('油墨二', '蓝桥油墨', '油墨', ago(5, '16:30'), boughtLines(['大豆油墨', 8, 59])),
  voucher('卡纸二', '松针纸业', '卡纸补货', ago(2, '10:05'), boughtLines(['白卡纸', 2500, 1.2])),
]

/**
 * `existCount` is the stock before the deliveries and must not include them: 2600 sheets of white
 * card come first, then 3000 and 2500 arrive, 8100 in all. The service is not stocked and has a
 * count of 0. For the other goods the selling price is one and a half times the buying price, such
 * as 1.2 and 1.8.
 */
export const goods = () => [
  sheet(
    'T_Product',
    'name brand size height color unit buyPrice unitPrice isStatistics classify existCount images',
    ['打样费', '按款', '', '', '', '款', 0, 80, '0', '服务', 0, 'sample'],
    ['白卡纸', '单面涂布', '787*1092', '300', '白', '张', 1.2, 1.8, STOCKED, '原纸', 2600, 'white-card'],
    ['牛皮纸', '本色', '889*1194', '120', '棕', '张', 0.7, 1.05, STOCKED, '原纸', 1800, 'kraft-paper'],
    ['灰板纸', '双灰 2mm', '787*1092', '1200', '灰', '张', 3.2, 4.8, STOCKED, '原纸', 640, 'grey-board'],
    ['珠光纸', '特种纸', '787*1092', '250', '米白', '张', 2.6, 3.9, STOCKED, '原纸', 320, 'pearl-paper'],
    ['大豆油墨', '四色装', '1kg', '', '彩', '桶', 58, 87, STOCKED, '辅料', 14, 'ink'],
    ['茶叶盒', '天地盖 烫金', '200*120*60', '300', '墨绿', '个', 3.2, 4.8, STOCKED, '成品', 900, 'tea-box'],
    ['蛋糕盒', '手提 开窗', '260*260*180', '300', '白', '个', 2.4, 3.6, STOCKED, '成品', 1500, 'cake-box'],
    ['手提袋', '牛皮 棉绳', '280*100*330', '120', '棕', '个', 1.2, 1.8, STOCKED, '成品', 2400, 'bag'],
    ['手账本', '线装 空白内页', '145*210', '80', '雾蓝', '本', 4.4, 6.6, STOCKED, '成品', 600, 'notebook'],
    ['拼图盒', '磁吸翻盖', '300*220*50', '1200', '彩', '个', 6.8, 10.2, STOCKED, '成品', 260, 'puzzle-box'],
  ),
  { tbname: 'T_inProduct', rows: arrivals },
]
