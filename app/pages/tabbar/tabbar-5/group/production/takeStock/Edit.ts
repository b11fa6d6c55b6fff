import { defineComponent } from 'vue'
import { isCreator } from '#app/common/page/rights.ts'
import barPage from '#app/templates/barPage.ts'
import { editPage } from '#app/templates/editPage.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import goods from '../product/data.ts'

const GoodsCard = editPage(goods, { addSuffix: '-新增', savedSuffix: '-编辑', lockedOnceStored: [] })

/** The form of an article. It stays open after saving, and tells the page that opened it what was saved. */
export default defineComponent({
  extends: GoodsCard,
  methods: {
    async setRights() {
      await barPage.methods!.setRights.call(this)
      if (isCreator()) this.fa.config.rightIcon = 'gear-filled'
    },
    editEvent(event: MainEvent) {
      this.$page.tellOpener('someEvent', event)
      if (event[1] !== 'listEvent') this.events()[event[1]]?.(event)
      else if (this.fa.tool.save) this.fa.tool.save.check = true
    },
  },
})
