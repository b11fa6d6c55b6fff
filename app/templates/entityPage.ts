/** What list, editor and menu pages over a table have in common: their data, their start, their bar. */
import { defineComponent } from 'vue'
import type { TableData } from '#model/table.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'
import { pageData } from '#app/common/fun/page.ts'
import { ready } from '#app/common/fun/ready.ts'
import { fun } from '#app/common/fun/fun.ts'

/** What a component reports to its page: index, kind, payload, name. */
export type MainEvent = [index: number, kind: string, payload: any, name?: any]

declare module 'vue' {
  interface ComponentCustomOptions {
    table?: TableData
    settings?: any
  }
}

/** The only operations of the bar that another component may have its page call. */
const barOperations = ['activate', 'share1', 'TBprint1', 'mainClick']

/** "/pages/tabbar/tabbar-5/group/" for the page "pages/tabbar/tabbar-5/group/List". */
export const directoryOf = (route: string) => `/${route.slice(0, route.lastIndexOf('/') + 1)}`

export default defineComponent({
  data() {
    return { fa: pageData(this.$options.table) as PageData, scrollTop: 0, started: false }
  },
  onLoad(options) {
    da.route = directoryOf(this.$page.route)
    if (options.shareId) fun.enterShare(options.shareId, this.$life)
    ready(this.$life, 'routes', () => void this.toLad(options, directoryOf(this.$page.route)))
  },
  onShow() {
    this.bar()?.getRoutes()
  },
  onPageScroll({ scrollTop }) {
    this.scrollTop = scrollTop
  },
  methods: {
    bar(): any {
      return this.$refs.navbarFun
    },
    master(): any {
      return this.$refs.subFun
    },
    /** Whether the page goes on only when a company is active. */
    needsCompany(): boolean {
      return this.fa.mainID !== 'uid'
    },
    async toLad(options: Record<string, string>, directory: string) {
      const { opid, optionid } = await fun.startLoading(options, this.fa, directory)
      const go = () => {
        this.started = true
        this.startLoading(optionid, opid)
      }
      if (this.needsCompany() && !da.share) ready(this.$life, 'company', go)
      else go()
    },
    /** Rights that arrive late bring the ordinary tools with them: pages that differ in theirs set them here, after it. */
    async setRights() {
      await fun.setPermission(this.fa, this.$page.route)
    },
    /** The page's own start. */
    startLoading(_optionid?: string, _opid?: string) {},
    /** Gives the commands of the bar to the page's main component; "222" and empty ones are none. */
    navbarClick(command: string) {
      if (command !== '222') this.master()?.navClick([-1, command, this.fa, ''])
    },
    /** A component asks for something that the bar does. */
    async askBar([, , payload, name]: MainEvent) {
      if (barOperations.includes(name)) await this.bar()[name](...Object.values(payload || {}))
    },
  },
})
