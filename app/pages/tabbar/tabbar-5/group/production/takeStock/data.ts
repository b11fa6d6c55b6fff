import { goodsTable } from '#model/goods-table.ts'

export default goodsTable('盘点')
