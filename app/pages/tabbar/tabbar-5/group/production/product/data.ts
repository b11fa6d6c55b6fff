/*
 * Builds the goods table labelled 商品名称, which the stock-taking form uses too.
 */
import { goodsTable } from '#app/words/goods-table.ts'

export default goodsTable('商品名称')
