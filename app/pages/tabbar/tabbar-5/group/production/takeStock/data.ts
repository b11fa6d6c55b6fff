/*
 * Builds the goods table for the stock-taking list, labelled 盘点.
 */
import { goodsTable } from '#app/words/goods-table.ts'

export default goodsTable('盘点')
