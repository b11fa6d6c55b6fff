import { da } from '#app/common/data/da.ts'
import { letterPage } from '#app/templates/letterPage.ts'
import data from './data.ts'

/** The user complains about another user. If he comes from a friend's chat, the form names that friend. */
export default letterPage(data, {
  requiredFields: { remarks: '请输入文字描述内容！', type: '请选择投诉类型！' },
  thanks: '提交成功，请等待我们核实处理！',
  firstValues: ({ optionid }) => ({
    user: (da.friendList || []).find((friend) => friend.nickname_fid === optionid)?.nickname ?? '',
    user_fid: optionid,
  }),
})
