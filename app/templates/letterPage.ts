import { defineComponent } from 'vue'
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { toast } from '#app/kit/dialogs.ts'
import { editPage } from './editPage.ts'
import { NO_COMMAND } from './entityPage.ts'

export interface LetterSettings {
  addSuffix?: string
  /** For each field, the message for a user who has left it empty. */
  requiredFields: Record<string, string>
  thanks: string
  /** Values for a new letter, beside the defaults and the user's name and number. */
  firstValues?: (fa: PageData) => Doc
}

const SECOND = 1000

/** The user writes a complaint or a proposal to the firm that runs the app. The administrator reads letters here. */
export function letterPage(table: TableData, { addSuffix = '', requiredFields, thanks, firstValues }: LetterSettings) {
  const { columns, tbname } = table.tb_options!
  const defaults = columns.filter(({ defaultVal }) => defaultVal).map(({ id, defaultVal }) => [id, defaultVal])

  function start(fa: PageData, opid: string) {
    fa.config.img3 = ''
    fa.tool = { save: { comm: 'submit', img: 'save.png', cnName: '提交', check: true } }
    const isNew = ['id', 'fkId'].includes(opid)
    if (!isNew) return
    fa.config.title = tbname + addSuffix
    const { nickname = '', telphone = '' } = da.userInfo
    Object.assign(fa.Col, Object.fromEntries(defaults), { name: nickname, telphone }, firstValues?.(fa))
  }

  return defineComponent({
    extends: editPage(table, { start, otherSuffix: '详情' }),
    data: () => ({ tappedAt: 0 }),
    methods: {
      navbarClick(command: string) {
        if (command === 'submit') this.submit()
        else if (![NO_COMMAND, 'save', 'back.png'].includes(command))
          this.master()?.navClick([-1, command, this.fa, ''])
      },
      /** Other forms close as soon as they are stored; this one after the thanks. */
      editEvent([, kind]: MainEvent) {
        if (kind !== 'listEvent') return
        // first the user reads that his letter is stored, and a moment later the thanks
        this.$life.later(Math.max(this.tappedAt + SECOND - now(), 0), () => {
          toast(thanks)
          this.$life.later(2 * SECOND, this.closeSaved)
        })
      },
      submit() {
        const editor = this.master()
        const letter = editor.myCol
        const missingField = Object.keys(requiredFields).find((field) => !letter[field])
        if (missingField) {
          editor.leadToField(missingField)
          return toast(requiredFields[missingField]!)
        }
        this.tappedAt = now()
        void editor.valueCheck(0, Infinity)
        void editor.UpdateAll('', letter)
      },
    },
  })
}
