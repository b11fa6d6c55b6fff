/**
 * The base of lists, forms, menus, the chat and some tabs. Such a page loads its records once the app knows who the user
 * is and, for a company's records, the company. When he taps a tool in the top bar, the page tells its main component.
 */
import { defineComponent } from 'vue'
import { trialRefusal } from '#model/rights.ts'
import { da } from '#app/common/data/da.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { goToCompany } from '#app/common/session/company.ts'
import { ready } from '#app/common/page/ready.ts'
import { startLoading as fillPageData } from '#app/common/page/page.ts'
import { isOnTrial } from '#app/common/page/rights.ts'
import { enterShare } from '#app/common/session/share.ts'
import { hasLostItsForm } from '#app/components/type-master/page-answer.ts'
import { directoryOf } from '#app/kit/address.ts'
import barPage from './barPage.ts'

/** Pages ignore this command. No part of the app sends it. */
export const NO_COMMAND = '222'

const barOperations = ['activate', 'share1', 'TBprint1', 'mainClick'] as const

interface Commanded {
  navClick: (event: MainEvent) => unknown
}

export default defineComponent({
  extends: barPage,
  data: () => ({ started: false }),
  onLoad(options) {
    if (hasLostItsForm(options)) return void this.$page.leave()
    da.route = directoryOf(this.$page.route)
    if (options.shareId) enterShare(options.shareId, this.$life)
    const begin = () => void this.toLad(options, directoryOf(this.$page.route))
    // the page must first know whose records to load: the user's, or those of a shared link
    ready(this.$life, 'routes', () => (da.share ? begin() : ready(this.$life, 'user', begin)))
  },
  computed: {
    /** Tells users of the trial account that it keeps no résumés or addresses, since many people share it. */
    note(): string {
      return this.fa.closedToTrial && isOnTrial() ? trialRefusal(this.fa.tb_options!.tbname) : ''
    },
  },
  methods: {
    waitsForCompany(): boolean {
      return this.$options.settings?.waitsForCompany ?? this.fa.mainID !== 'uid'
    },
    /** `opid` is the option in the address that says what the page loads: with "guId" the records of the user. */
    async toLad(optionsInAddress: Record<string, string>, directory: string) {
      const mode = this.$options.settings?.mode
      const options = mode ? { [mode]: da.uid } : optionsInAddress
      const { opid, optionid } = await fillPageData(options, this.fa, directory)
      const go = () => {
        // what the user enters here belongs to the company in the address
        if (this.waitsForCompany() && !da.share) goToCompany(optionid)
        // This page keeps the company that is open now, even if the user opens another company later. Tab pages have no
        // `opid`: they always show the company that is open.
        if (opid && this.fa.tbname && this.fa.mainID !== 'uid' && !da.share) this.fa.gid = da.gid
        this.started = true
        this.startLoading(optionid, opid)
      }
      if (this.waitsForCompany() && !da.share) ready(this.$life, 'company', go)
      else go()
    },
    startLoading(_optionid?: string, _opid?: string) {},
    navbarClick(command: string) {
      const main = this.$refs.subFun as Commanded | undefined
      if (command !== NO_COMMAND) main?.navClick([-1, command, this.fa, ''])
    },
    /** A list or form calls a function of the bar, for example to share ticked rows. */
    async askBar([, , payload, name]: MainEvent) {
      const operation = barOperations.find((one) => one === name)
      const work = operation && (this.bar()[operation] as (...given: unknown[]) => unknown)
      await work?.(...Object.values(payload || {}))
    },
  },
})
