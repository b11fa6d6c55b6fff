import { defineComponent } from 'vue'
import { da } from '#app/common/data/da.ts'
import { rowsWithQuantity } from '#app/components/list-master/list.ts'
import { pick } from '#app/components/list-master/navigation.ts'
import { filledLine } from '#app/common/record/lines.ts'
import { toast } from '#app/kit/dialogs.ts'
import barPage from '#app/templates/barPage.ts'
import entityPage from '#app/templates/entityPage.ts'
import { listPage } from '#app/templates/listPage.ts'
import { tools } from '#app/words/tools.ts'
import goods from '../../tabbar/tabbar-5/group/production/product/data.ts'
import { emptyLine } from './goods-out.calc.ts'

/** The user picks goods as lines of a delivery to a customer. No page leads here yet: only the address opens it. */
export default defineComponent({
  extends: listPage(goods, {
    title: '请选择商品...',
    start(fa) {
      // the purchase price is no price for goods that go out
      fa.tb_options!.listMode = fa.tb_options!.listMode.filter(({ colname }) => colname !== 'buyPrice')
    },
  }),
  methods: {
    async setRights() {
      await barPage.methods!.setRights.call(this)
      Object.assign(this.fa.config, { img3: 'affirm.png', rightIcon: 'search' })
      this.fa.tool = tools('excelout', 'excelin', 'print', 'share')
    },
    navbarClick(command: string) {
      if (command !== 'affirm.png') return entityPage.methods!.navbarClick.call(this, command)
      const rows = rowsWithQuantity(this.master())
      if (!rows.length) return toast('请选择数量')
      const { uid, gid } = da
      const lines = rows.map((row) => filledLine(row, { template: emptyLine({ uid, gid }) }))
      pick(this.master(), lines, 'addDetail')
    },
  },
})
