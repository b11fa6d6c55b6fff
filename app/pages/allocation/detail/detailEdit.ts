import { defineComponent } from 'vue'
import { toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import { linePage } from '#app/templates/linePage.ts'
import LinePage from '#app/templates/LinePage.vue'
import { emptyLine, goodsOut } from './goods-out.calc.ts'

/** The user types quantity and price of an article in a delivery. Only `Edit.ts` in this folder opens the form. */
export default defineComponent({
  extends: linePage(goodsOut),
  methods: {
    startLoading(_optionid?: string, opid?: string) {
      const { uid, gid, tempData } = da
      const goods: Doc | undefined = opid === '_id' ? undefined : tempData || {}
      if (goods) {
        const { _id, unit = '', unitPrice = '' } = goods
        // `getNewUnitPrice` fills in the price of a stored article. A new article keeps the price that the user typed.
        da.tempData = { ...emptyLine({ uid, gid }), productId: goods, unit, unitPrice: _id ? '' : unitPrice }
      }
      this.fa.opid = 'tempId'
      LinePage.methods!.startLoading.call(this, 'temp', 'tempId')
      this.fa.config.title = `${goodsOut.tb_options.tbname} ${goods ? '新增' : '详情'}`
      if (goods?._id) void this.getNewUnitPrice(goods).catch(() => {})
    },
    async getNewUnitPrice({ _id, unitPrice }: Doc) {
      const [latest] = await rowsOf({
        tbname: goodsOut.tbname,
        matchObj: { productId: _id, gid: da.gid },
        projectObj: { unitPrice: 1, _id: 0 },
        pageSize: 1,
      })
      const line = this.master().myCol
      if (line.unitPrice) return
      line.unitPrice = latest?.unitPrice ?? unitPrice
      // works out the amount, since the user may have typed the quantity already
      this.master().calculate([0, 'calculate', line, 'unitPrice'])
      toast(latest ? '最新出库价' : '商品销售价')
    },
    navbarClick(command: string) {
      const { productId, quantity, unitPrice } = this.master().myCol
      const isWhole = Boolean(productId?.name) && toNumber(quantity) > 0 && toNumber(unitPrice) > 0
      if (command === 'save' && !isWhole) toast('数值有误')
      else LinePage.methods!.navbarClick.call(this, command)
    },
  },
})
