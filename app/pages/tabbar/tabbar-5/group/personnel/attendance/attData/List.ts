import { defineComponent } from 'vue'
import type { Doc } from '#model/request.ts'
import { importPage } from '#app/templates/importPage.ts'
import data from './data.ts'
import { titles } from './punches.calc.ts'
import { importPunches } from './punches.import.ts'

export default defineComponent({
  extends: importPage(data, { titles }),
  methods: {
    async importRows(rows: Doc[]) {
      await importPunches(this.fa.tbname, rows)
      // the list loads again even if the import has failed, because some punches may be stored
      await this.master()?.pullDownRefresh()
    },
  },
})
