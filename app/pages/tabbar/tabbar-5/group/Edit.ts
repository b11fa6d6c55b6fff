import { defineComponent } from 'vue'
import { LOOK_ONLY } from '#model/rights.ts'
import { da } from '#app/common/data/da.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { getGroupInfo } from '#app/common/session/company.ts'
import { rightsIn } from '#app/common/page/rights.ts'
import barPage from '#app/templates/barPage.ts'
import { editPage } from '#app/templates/editPage.ts'
import EditPage from '#app/templates/EditPage.vue'
import data from './data.ts'

const CompanyForm = editPage(data, {
  save: 'checked',
  otherSuffix: '详情',
  start(fa) {
    fa.config.rightIcon = ''
  },
})

/** The form of a company. Only its founder can change it; his colleagues read it. */
export default defineComponent({
  extends: CompanyForm,
  methods: {
    async setRights() {
      const { _id } = this.$page.options
      await barPage.methods!.setRights.call(this)
      if (!_id || _id === da.gid) return
      this.fa.permission = { ...LOOK_ONLY }
      this.fa.permission = await rightsIn(_id, data.tbname).catch(() => this.fa.permission)
    },
    editEvent(event: MainEvent) {
      EditPage.methods!.editEvent.call(this, event)
      const [, kind] = event
      // if the user had no company, the one that he has just saved becomes the active one
      if (kind === 'listEvent') void getGroupInfo().catch(() => {})
    },
  },
})
