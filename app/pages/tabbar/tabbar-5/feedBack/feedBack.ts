import { letterPage } from '#app/templates/letterPage.ts'
import data from './data.ts'

export default letterPage(data, {
  addSuffix: '建议',
  requiredFields: { remarks: '请输入留言内容！', type: '请输入或选择反馈问题类型！' },
  thanks: '提交成功，感谢您的反馈！',
})
