/** A page over a table's data, with a bar above its main component. */
import { defineComponent } from 'vue'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { pageData } from '#app/common/fun/page.ts'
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
  onShow() {
    this.bar()?.getRoutes()
  },
  onPageScroll({ scrollTop }) {
    this.scrollTop = scrollTop
  },
  methods: {
    bar() {
      return this.$refs.navbarFun as Bar
    },
  },
})
