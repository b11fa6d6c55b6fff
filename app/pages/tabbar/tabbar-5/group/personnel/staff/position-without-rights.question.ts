/** Warns a user who gives a colleague a position without any rights: the colleague could open no module with it. */
import { defineComponent } from 'vue'
import { hasLeft } from '#model/pay-days.ts'
import type { Doc } from '#model/request.ts'
import { opensAnyTable } from '#model/rights.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { modal, waitBriefly } from '#app/kit/dialogs.ts'

const DECIDES_ACCESS = ['position_fid', 'name_fid', 'state']

export default defineComponent({
  methods: {
    /** Returns true in any case, so that the form saves: the user may want a position without rights. */
    async ask(record: Doc, loaded: Doc): Promise<boolean> {
      const { name, name_fid, position_fid: _id } = record
      // a colleague who has left, or has no account, cannot open the company anyway
      if (!_id || !name_fid || hasLeft(record) || DECIDES_ACCESS.every((field) => record[field] === loaded[field]))
        return true
      const query = { tbname: 'T_position', matchObj: { _id, gid: da.gid }, projectObj: { jobName: 1, permission: 1 } }
      const [position] = (await waitBriefly(rowsOf(query, { quiet: true })).catch(() => [])) ?? []
      if (!position || opensAnyTable(position.permission)) return true
      const content = `职位“${position.jobName}”还没有配置权限，${name}打不开工作台的模块。请在该职位的“权限管理”中勾选。`
      await modal({ title: '提示', content, confirmText: '知道了', showCancel: false })
      return true
    },
  },
  render: () => null,
})
