/** A page over a table's data, with a bar above its main component. */
import { askAnew, workIn } from '#app/common/session/company.ts'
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
    // somebody may have signed out and in again, or chosen another company in another window: whatever the page still asks
    // for is its own company's
    this.$watch(
      () => [this.fa.gid, da.gid, da.groups, this.$page.isFront()] as const,
      ([own, active, , isFront]) => isFront && own && active && own !== active && !da.share && workIn(own),
    )
  },
  onShow() {
    this.bar()?.getRoutes()
    // what the page waits for never comes where nobody is signed in: the way on is then the sign-in page
    if (!da.uid) void request()
  },
  /** Also asks what the user is and may do by now: the page goes on by it. */
  onPullDownRefresh() {
    void askAnew()
      .then(() => this.setRights())
      .catch(() => {})
  },
  onPageScroll({ scrollTop }) {
    this.scrollTop = scrollTop
  },
  methods: {
    /** Rights that arrive late bring the ordinary tools with them: pages that differ in theirs set them here, after it. */
    async setRights() {
      await setPermission(this.fa, this.$page.route)
    },
    /** The first time: until then the bar has nothing to offer yet. */
    async learnRights() {
      this.fa.asksRights = true
      await this.setRights().finally(() => (this.fa.asksRights = false))
    },
    bar() {
      return this.$refs.navbarFun as Bar
    },
  },
})
