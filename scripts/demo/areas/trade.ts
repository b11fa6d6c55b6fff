/** Deliveries to customers, and the piece work for them. */
import type { Books } from '../books.ts'
import { rows, voucher } from '../sheet.ts'
import type { Row } from '../sheet.ts'
import { ago } from '../time.ts'

/** Each line begins with the name by which piece work refers to it. */
const soldLines = (...lines: unknown[][]) => rows('key productId quantity unitPrice', ...lines)

/**
 * The first name is the key of the whole delivery, which receipts settle; the names in the lines
 * are for piece work. '手账' can be both, because the books keep keys apart by table. A line without
 * a price takes that of the article, while '书袋' sets its own: 800 × 1.75 = 1400.
 */
const deliveries = [
  voucher(
    '茶盒',
    '小山茶铺',
    '春茶礼盒',
    ago(55, '14:10'),
    soldLines(['茶盒一', '茶叶盒', 600], ['茶袋', '手提袋', 600]),
  ),
  voucher('蛋糕盒一', '云朵烘焙', '六寸蛋糕盒', ago(49, '9:50'), soldLines(['蛋糕盒一', '蛋糕盒', 800])),
  voucher('手账', '木棉文具', '手账首批', ago(43, '16:25'), soldLines(['手账', '手账本', 300]), { discount: 40 }),
  voucher(
    '蛋糕盒二',
    '云朵烘焙',
    '蛋糕盒和提袋',
    ago(35, '10:35'),
    soldLines(['蛋糕盒二', '蛋糕盒', 500], ['蛋糕袋', '手提袋', 500]),
  ),
  voucher('书袋', '海盐书店', '书店手提袋', ago(27, '11:00'), soldLines(['书袋', '手提袋', 800, 1.75])),
  voucher('拼图', '橙子玩具', '海岛拼图', ago(14, '15:45'), soldLines(['拼图盒', '拼图盒', 200])),
  voucher('茶盒返单', '小山茶铺', '春茶礼盒返单', ago(9, '14:00'), soldLines(['茶盒二', '茶叶盒', 240])),
  voucher('手账返单', '木棉文具', '手账返单', ago(4, '17:10'), soldLines(['手账二', '手账本', 180])),
  voucher(
    '蛋糕盒三',
    '云朵烘焙',
    '中秋蛋糕盒',
    ago(1, '10:20'),
    soldLines(['蛋糕盒三', '蛋糕盒', 150], ['提袋三', '手提袋', 150]),
  ),
]

const workLines = (...lines: unknown[][]) => rows('productId quantity unitPrice', ...lines)

/**
 * Each entry is dated one day after the delivery whose lines it names. The price is the pay per
 * piece, so the first entry earns 600 × 0.42 + 600 × 0.16 = 348. Without it, the line would fall
 * back on the price in the delivery line.
 */
const piecework = [
  voucher('', '沈秋分', '模切糊盒', ago(54, '18:05'), workLines(['茶盒一', 600, 0.42], ['茶袋', 600, 0.16])),
  voucher('', '罗惊蛰', '糊盒', ago(48, '18:02'), workLines(['蛋糕盒一', 800, 0.28])),
  voucher('', '沈秋分', '线装', ago(42, '18:06'), workLines(['手账', 300, 0.65])),
  voucher('', '罗惊蛰', '糊盒穿绳', ago(34, '18:01'), workLines(['蛋糕盒二', 500, 0.28], ['蛋糕袋', 500, 0.16])),
  voucher('', '沈秋分', '穿绳', ago(26, '18:03'), workLines(['书袋', 800, 0.16])),
  voucher('', '沈秋分', '裱板', ago(13, '18:04'), workLines(['拼图盒', 200, 0.9])),
  voucher('', '罗惊蛰', '糊盒', ago(8, '18:02'), workLines(['茶盒二', 240, 0.42])),
]

/**
 * Deliveries come first, because piece work looks up their lines.
 */
export const trade = (books: Books) => [
  { tbname: 'T_outProduct', rows: deliveries.map((row) => ({ ...row, images: photoOf(row, books) })) },
  { tbname: 'T_work', rows: piecework },
]

/**
 * A delivery shows the picture of the article in its first line, so the goods must be in the books
 * by now.
 */
const photoOf = ({ detail }: Row, books: Books) => books.get('T_Product', detail![0]!.productId).images
