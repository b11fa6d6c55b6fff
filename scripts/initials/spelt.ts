/** How the numbers of vouchers begin, by the display name of their table: 商品出库 gives SPCK. */
import { places } from '#app/tables.ts'
import { numberingOf } from '#model/numbers.ts'
import { initialsOf, loadPinyin } from '#model/pinyin.ts'

await loadPinyin()

const numbered = places.flatMap(({ data: { tb_options } }) =>
  tb_options?.columns.some((column) => numberingOf(column)?.name === 'formCodeNumber') ? tb_options.tbname : [],
)

export default Object.fromEntries(numbered.map((title) => [title, initialsOf(title)]))
