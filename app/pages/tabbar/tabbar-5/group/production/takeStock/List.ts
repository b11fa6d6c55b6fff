import { defineComponent } from 'vue'
import { listed } from '#model/listed.ts'
import type { Doc } from '#model/request.ts'
import { readSheet } from '#app/common/sheet/readSheet.ts'
import { toast } from '#app/kit/dialogs.ts'
import { chooseFiles } from '#app/kit/files.ts'
import entityPage from '#app/templates/entityPage.ts'
import ListPage from '#app/templates/ListPage.vue'
import { listPage } from '#app/templates/listPage.ts'
import data from './data.ts'
import { importGoods } from './goods.import.ts'

/** So many new articles are shown by themselves. */
const SHOWN = 100

/** The goods catalogue for taking stock, into which a spreadsheet can be taken. */
export default defineComponent({
  extends: listPage(data, { titleSuffix: '列表' }),
  methods: {
    async setRights() {
      await ListPage.methods!.setRights.call(this)
      const check = this.fa.permission.add
      this.fa.tool.importGoods = { comm: 'importGoods', img: 'excelin.png', cnName: '导入Excel', check }
    },
    /** The bar also hands over the rows of a spreadsheet. */
    navbarClick(command: string | Doc[]) {
      if (typeof command !== 'string') void this.take(command)
      else if (command === 'importGoods') void this.choose()
      else entityPage.methods!.navbarClick.call(this, command)
    },
    async choose() {
      const [file] = await chooseFiles({ several: false, accept: '.xlsx' })
      if (!file) return
      const table = await readSheet(file).catch(() => undefined)
      if (!table) return toast('无法读取，请选择 xlsx 格式的文件')
      await this.take(table.rows)
      if (table.others.length) toast(`只读取了第一个工作表，没有读取${listed(table.others)}`)
    },
    async take(rows: Doc[]) {
      const made = await importGoods(this.fa.tbname, rows)
      if (!made.length) return
      await this.master().pullDownRefresh()
      if (made.length <= SHOWN) this.master().tbData = made
    },
  },
})
