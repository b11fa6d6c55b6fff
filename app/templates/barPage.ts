/** The base of pages with a top bar. `fa` is the data of the page, made from the description of its table. */
import { reloadCompanies, goToCompany } from '#app/common/session/company.ts'
import { defineComponent } from 'vue'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { pageData } from '#app/common/page/page.ts'
import { setPermission } from '#app/common/page/rights.ts'
import { request } from '#app/common/request/request.ts'
import type Navbar from '#app/components/navbar/navbar.vue'

export type Bar = InstanceType<typeof Navbar>

declare module 'vue' {
  interface ComponentCustomOptions {
    table?: TableData
    settings?: any
  }
}

export default defineComponent({
  data() {
    return { fa: pageData(this.$options.table) as PageData, scrollTop: 0 }
  },
  created() {
    // when the user comes back from another company, the app reopens the company whose records this page shows
    this.$watch(
      () => [this.fa.gid, da.gid, da.groups, this.$page.isFront()] as const,
      ([own, active, , isFront]) => isFront && own && active && own !== active && !da.share && goToCompany(own),
    )
  },
  onShow() {
    this.bar()?.getRoutes()
    // `request` finds out who the user is, and opens the sign-in page if he has not signed in
    if (!da.uid) void request()
  },
  onPullDownRefresh() {
    void reloadCompanies()
      .then(() => this.setRights())
      .catch(() => {})
  },
  onPageScroll({ scrollTop }) {
    this.scrollTop = scrollTop
  },
  methods: {
    /** Loads what the user may do here, and puts the usual tools into the bar. Some pages then replace them. */
    async setRights() {
      await setPermission(this.fa, this.$page.route)
    },
    /** Until the server answers, the menu of tools stays closed, but the user can already type in a spreadsheet. */
    async learnRights() {
      this.fa.waitsForRights = true
      await this.setRights().finally(() => (this.fa.waitsForRights = false))
    },
    bar() {
      return this.$refs.navbarFun as Bar
    },
  },
})
