import { defineComponent } from 'vue'
import { isCreator } from '#app/common/page/rights.ts'
import barPage from '#app/templates/barPage.ts'
import { editPage } from '#app/templates/editPage.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import goods from '../product/data.ts'

const GoodsCard = editPage(goods, { addSuffix: '-新增', savedSuffix: '-编辑' })

/** The form of an article, for a user who takes stock. It stays open after saving, so that he can go on correcting. */
export default defineComponent({
  extends: GoodsCard,
  methods: {
    async setRights() {
      await barPage.methods!.setRights.call(this)
      if (isCreator()) this.fa.config.rightIcon = 'gear-filled'
    },
    editEvent(event: MainEvent) {
      // if a sheet has opened this form, the sheet writes the name of the new article into the chosen cell
      this.$page.tellOpener('someEvent', event)
      const [, kind] = event
      const isSaved = kind === 'listEvent'
      if (!isSaved) this.events()[kind]?.(event)
      else if (this.fa.tool.save) this.fa.tool.save.check = true
    },
  },
})
