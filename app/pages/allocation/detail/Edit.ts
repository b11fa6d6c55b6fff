import { defineComponent } from 'vue'
import { da } from '#app/common/data/da.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { confirmTool } from '#app/common/page/rights.ts'
import { directoryOf } from '#app/kit/address.ts'
import { editPage } from '#app/templates/editPage.ts'
import EditPage from '#app/templates/EditPage.vue'
import goods from '../../tabbar/tabbar-5/group/production/product/data.ts'

/** The user enters an article for a delivery. 确定 opens the form of the delivery's line. No page leads here yet. */
export default defineComponent({
  extends: editPage(goods, { addSuffix: ' 新增', savedSuffix: ' 详情' }),
  methods: {
    startLoading(optionid?: string, opid?: string) {
      EditPage.methods!.startLoading.call(this, optionid, opid)
      // replaces the tools that the form has just put into the bar
      void this.$nextTick(() => (this.fa.tool = confirmTool(Boolean(this.fa.sign))))
    },
    navbarClick(command: string) {
      if (command !== 'save') return EditPage.methods!.navbarClick.call(this, command)
      if (!this.fa.sign) return
      da.tempData = deepCopy(this.master().myCol)
      this.master().discardEntries()
      void this.$href(`${directoryOf(this.$page.route)}detailEdit?id=${da.gid}&back=1`, 3)
    },
  },
})
