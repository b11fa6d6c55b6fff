/*
 * Adds the import of a spreadsheet to a list. The tool that `setRights` puts among the page's
 * tools carries the command `importRows`, on which `navbarClick` starts `importFile`. The rows
 * that this reads go to `importRows`, which does nothing until a page overrides it.
 */
import { defineComponent } from 'vue'
import { listed } from '#model/listed.ts'
import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import { readSheet, type Titles } from '#app/common/sheet/readSheet.ts'
import { toast } from '#app/kit/dialogs.ts'
import { chooseFiles } from '#app/kit/files.ts'
import entityPage from './entityPage.ts'
import ListPage from './ListPage.vue'
import { listPage, type ListSettings } from './listPage.ts'

/** A list into which the user can import a spreadsheet. Each page stores the rows itself, by its own `importRows`. */
export const importPage = (table: TableData, { titles, ...settings }: ListSettings & { titles?: Titles } = {}) =>
  defineComponent({
    extends: listPage(table, settings),
    methods: {
      async setRights() {
        // The list's own `setRights` must finish first, because the tool takes its `check` from
        // `permission.add` as it stands afterwards.
        await ListPage.methods!.setRights.call(this)
        const check = this.fa.permission.add
        this.fa.tool.importRows = { comm: 'importRows', img: 'excelin.png', cnName: '导入Excel', check }
      },
      navbarClick(commandOrRows: string | Doc[]) {
        // An array holds rows that are already read, so they skip the choice of a file.
        if (typeof commandOrRows !== 'string') void this.importRows(commandOrRows)
        else if (commandOrRows === 'importRows') void this.importFile()
        else entityPage.methods!.navbarClick.call(this, commandOrRows)
      },
      async importFile() {
        const [file] = await chooseFiles({ several: false, accept: '.xlsx,.xls' })
        if (!file) return
        // If reading fails, the user sees the error's message and `table` is undefined, so nothing
        // is imported.
        const table = await readSheet(file, titles).catch(({ message }) => void toast(message))
        if (!table) return
        await this.importRows(table.rows)
        if (table.unreadSheets.length) toast(`只读取了第一个工作表，没有读取${listed(table.unreadSheets)}`)
      },
      async importRows(_rows: Doc[]) {},
    },
  })
