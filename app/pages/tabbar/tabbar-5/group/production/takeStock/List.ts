import { defineComponent } from 'vue'
import type { Doc } from '#model/request.ts'
import { importPage } from '#app/templates/importPage.ts'
import data from './data.ts'
import { titles } from './goods.calc.ts'
import { importGoods } from './goods.import.ts'

/** If an import brings no more new articles than this, the list then shows only them. */
const SHOWN_ALONE = 100

/** The goods catalogue for taking stock. */
export default defineComponent({
  extends: importPage(data, { titleSuffix: '列表', titles }),
  methods: {
    async importRows(rows: Doc[]) {
      const made = await importGoods(this.fa.tbname, rows)
      if (!made.length) return
      await this.master().pullDownRefresh()
      if (made.length <= SHOWN_ALONE) this.master().tbData = made
    },
  },
})
