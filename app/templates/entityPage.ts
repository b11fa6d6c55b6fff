/** What list, form and menu pages have in common: their data, their start, their bar. */
import { defineComponent } from 'vue'
import { trialRefusal } from '#model/rights.ts'
import { da } from '#app/common/data/da.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { goToCompany } from '#app/common/session/company.ts'
import { ready } from '#app/common/page/ready.ts'
import { startLoading } from '#app/common/page/page.ts'
import { isOnTrial } from '#app/common/page/rights.ts'
import { enterShare } from '#app/common/session/share.ts'
import { isAskerGone } from '#app/components/type-master/page-answer.ts'
import { directoryOf } from '#app/kit/address.ts'
import barPage from './barPage.ts'

/** What a list or a form may ask the bar to do. */
const barOperations = ['activate', 'share1', 'TBprint1', 'mainClick'] as const

/** The page's main component, which gets the bar's commands. */
interface Commanded {
  navClick: (event: MainEvent) => unknown
}

export default defineComponent({
  extends: barPage,
  data: () => ({ started: false }),
  onLoad(options) {
    if (isAskerGone(options)) return void this.$page.leave()
    da.route = directoryOf(this.$page.route)
    if (options.shareId) enterShare(options.shareId, this.$life)
    const begin = () => void this.toLad(options, directoryOf(this.$page.route))
    // the page waits until the app knows its user, or what a shared link may show: whose records would it load?
    ready(this.$life, 'routes', () => (da.share ? begin() : ready(this.$life, 'user', begin)))
  },
  computed: {
    /** Warns a user of the trial account before he writes something private here. */
    note(): string {
      return this.fa.isPrivate && isOnTrial() ? trialRefusal(this.fa.tb_options!.tbname) : ''
    },
  },
  methods: {
    /** Whether the page waits until a company is active. */
    needsCompany(): boolean {
      return this.$options.settings?.waitsForCompany ?? this.fa.mainID !== 'uid'
    },
    /** Starts the page by the options in its address: `opid` names the one that says how it loads. */
    async toLad(given: Record<string, string>, directory: string) {
      const mode = this.$options.settings?.mode
      const options = mode ? { [mode]: da.uid } : given
      const { opid, optionid } = await startLoading(options, this.fa, directory)
      const go = () => {
        // what the user enters here belongs to the company in the address
        if (this.needsCompany() && !da.share) goToCompany(optionid)
        // this page keeps its company; a tab, with no id in its address, follows the user from company to company
        if (opid && this.fa.tbname && this.fa.mainID !== 'uid' && !da.share) this.fa.gid = da.gid
        this.started = true
        this.startLoading(optionid, opid)
      }
      if (this.needsCompany() && !da.share) ready(this.$life, 'company', go)
      else go()
    },
    startLoading(_optionid?: string, _opid?: string) {},
    /** Passes the bar's commands on to the main component. "222" stands for no command. */
    navbarClick(command: string) {
      const main = this.$refs.subFun as Commanded | undefined
      if (command !== '222') main?.navClick([-1, command, this.fa, ''])
    },
    /** A list or a form asks the bar to do something: to share the ticked rows, for example. */
    async askBar([, , payload, name]: MainEvent) {
      const operation = barOperations.find((one) => one === name)
      const work = operation && (this.bar()[operation] as (...given: unknown[]) => unknown)
      await work?.(...Object.values(payload || {}))
    },
  },
})
