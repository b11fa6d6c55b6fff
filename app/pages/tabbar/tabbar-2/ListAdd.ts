import { defineComponent } from 'vue'
import { endTicking } from '#app/components/cards/choosing.ts'
import { strangersToFollow } from '#app/components/list-master/list.ts'
import { getFriend } from '#app/common/chat/friends.ts'
import { zuvData } from '#app/common/request/request.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import entityPage from '#app/templates/entityPage.ts'
import { listPage } from '#app/templates/listPage.ts'
import data from './data.ts'

const page = listPage(data, {
  title: '陌生人列表',
  start(fa) {
    fa.config.rightIcon = 'search'
    fa.tool = { save: { comm: 'save', img: 'save.png', cnName: '确定', check: false } }
    // this field says whether a row is a person or an organisation; its name is misspelt in stored rows
    fa.tb_options!.listMode[3]!.colname = 'tpye'
  },
})

/** People and organisations who are no friends yet. The user marks some of them, and they become his friends. */
export default defineComponent({
  extends: page,
  /** Loads the list anew and removes the marks, since rows may change while the user is on another page. */
  onShow() {
    if (!this.started) return
    this.unmark()
    void this.master()?.pullDownRefresh()
  },
  onPullDownRefresh() {
    this.unmark()
  },
  methods: {
    unmark() {
      for (const row of strangersToFollow(this.master())) row.state = 0
    },
    navbarClick(command: string) {
      if (command === 'save') void this.addFriend()
      else entityPage.methods!.navbarClick.call(this, command)
    },
    async addFriend() {
      const markedRows = strangersToFollow(this.master())
      if (!markedRows.length) return toast('没有选中数据')
      endTicking(this.fa)
      if (!(await modal({ title: '提示', content: `确定要添加这些用户为${this.fa.tb_options!.tbname}吗？` }))) return
      const contentObj = markedRows.map(({ check: _check, _id, ...friend }) => friend)
      const datar = { tbname: this.fa.tbname, M_action: 'TianJia' as const, contentObj }
      const reply = await zuvData({ datar, typed: true }).catch(() => undefined)
      if (!reply?.ids?.length) return
      toast('添加完成')
      this.bar().back_()
      await getFriend().catch(() => {})
    },
  },
})
