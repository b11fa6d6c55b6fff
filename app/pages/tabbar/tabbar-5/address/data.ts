import { bookkeeping, col, labelledSlot, phone, sheet, shown, slot, withoutDefaults } from '#app/words/columns.ts'
import { placeholderMenu } from '#app/words/menus.ts'
import type { TableData } from '#model/table.ts'

/** The user's own list of addresses, in the menu of his profile. Nothing else in the app uses them. */
export default {
  tbname: 'T_address',
  mainID: 'uid',
  closedToTrial: true,
  drawerData: placeholderMenu(),
  tb_options: {
    tbname: '地址',
    ...sheet(),
    columns: withoutDefaults([
      col('recipient', '收件人', 'text'),
      col('phoneNumber', '手机号码', 'text', phone),
      col('city', '城市', 'city'),
      col('detaileDaddress', '详细地址', 'textarea'),
      col('theDefault', '是否默认', 'radio'),
      col('classify', '分类标签', 'text'),
      ...bookkeeping({ images: shown, files: shown }),
    ]),
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '收件人', 'recipient'),
      slot('图标'),
      slot('分类', '分类标签'),
      slot('其它', '手机号码', 'phoneNumber'),
      labelledSlot('其它', '城市', 'city'),
      labelledSlot('其它', '详细地址', 'detaileDaddress'),
    ],
  },
} satisfies TableData
