import { goodsTable } from '#model/goods-table.ts'

export default goodsTable('商品名称')
