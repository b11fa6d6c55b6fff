/** What list, editor and menu pages over a table have in common: their data, their start, their bar. */
import { defineComponent } from 'vue'
import { onlyForTrying } from '#model/rights.ts'
import { da } from '#app/common/data/da.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { workIn } from '#app/common/session/company.ts'
import { ready } from '#app/common/page/ready.ts'
import { startLoading } from '#app/common/page/page.ts'
import { isOnTrial } from '#app/common/page/rights.ts'
import { enterShare } from '#app/common/session/share.ts'
import { isAskerGone } from '#app/components/type-master/page-answer.ts'
import { directoryOf } from '#app/kit/address.ts'
import barPage from './barPage.ts'

/** The only operations of the bar that another component may have its page call. */
const barOperations = ['activate', 'share1', 'TBprint1', 'mainClick'] as const

/** What the bar's commands go to. */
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
    // whose records a page asks for it knows only then; a company comes later still
    ready(this.$life, 'routes', () => (da.share ? begin() : ready(this.$life, 'user', begin)))
  },
  computed: {
    /** What the trial account's user should know before he writes anything here. */
    note(): string {
      return this.fa.isPrivate && isOnTrial() ? onlyForTrying(this.fa.tb_options!.tbname) : ''
    },
  },
  methods: {
    /** Whether the page goes on only when a company is active. */
    needsCompany(): boolean {
      return this.$options.settings?.waitsForCompany ?? this.fa.mainID !== 'uid'
    },
    async toLad(given: Record<string, string>, directory: string) {
      const mode = this.$options.settings?.mode
      const options = mode ? { [mode]: da.uid } : given
      const { opid, optionid } = await startLoading(options, this.fa, directory)
      const go = () => {
        // what is entered here belongs to the company that the address names
        if (this.needsCompany() && !da.share) workIn(optionid)
        // the tabs follow their user from company to company
        if (opid && this.fa.tbname && this.fa.mainID !== 'uid' && !da.share) this.fa.gid = da.gid
        this.started = true
        this.startLoading(optionid, opid)
      }
      if (this.needsCompany() && !da.share) ready(this.$life, 'company', go)
      else go()
    },
    /** The page's own start. */
    startLoading(_optionid?: string, _opid?: string) {},
    /** Gives the commands of the bar to the page's main component; "222" and empty ones are none. */
    navbarClick(command: string) {
      const main = this.$refs.subFun as Commanded | undefined
      if (command !== '222') main?.navClick([-1, command, this.fa, ''])
    },
    /** A component asks for something that the bar does. */
    async askBar([, , payload, name]: MainEvent) {
      const operation = barOperations.find((one) => one === name)
      const work = operation && (this.bar()[operation] as (...given: unknown[]) => unknown)
      await work?.(...Object.values(payload || {}))
    },
  },
})
