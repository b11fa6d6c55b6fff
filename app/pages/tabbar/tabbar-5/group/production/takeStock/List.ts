import { defineComponent } from 'vue'
import type { Doc } from '#model/request.ts'
import { importPage } from '#app/templates/importPage.ts'
import data from './data.ts'
import { titles } from './goods.calc.ts'
import { importGoods } from './goods.import.ts'

/** After an import of up to a hundred new articles the list shows only them, so that the user can check them. */
const SHOWN_ALONE = 100

/** The goods catalogue for taking stock. */
export default defineComponent({
  extends: importPage(data, { titleSuffix: '列表', titles }),
  methods: {
    async importRows(rows: Doc[]) {
      const added = await importGoods(this.fa.tbname, rows)
      if (added?.length === 0) return
      await this.master()?.pullDownRefresh()
      // the user may have left the list meanwhile
      if (added && added.length <= SHOWN_ALONE && !this.$life.ended) this.master().tbData = added
    },
  },
})
