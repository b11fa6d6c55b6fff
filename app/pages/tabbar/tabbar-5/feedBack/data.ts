import { bookkeeping, checks, col, editable, sheet, shown, slot } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

export default {
  tbname: 'T_feedBack',
  mainID: 'uid',
  rights: 'writerAndAdministrator',
  formPage: 'feedBack',
  upfileTitle: '请上传问题图片或录屏视频(选填)',
  tb_options: {
    tbname: '反馈',
    ...sheet(),
    columns: [
      col('supplier', '用户', 'selSupplier', {
        hidden: true,
        selTbname: 'uni-id-users',
        selisEdit: true,
        returnObj: true,
        funs: [checks.isNotEmpty()],
      }),
      col('type', '反馈类型', 'autocomplete', {
        defaultVal: '功能问题',
        source: ['功能问题', '界面问题', '', ''],
        maxlength: 10,
        placeholder: '10个字以内',
        funs: [checks.isNotEmpty()],
      }),
      col('remarks', '留言内容', 'textarea', {
        maxlength: 200,
        placeholder: '200个字以内',
        funs: [checks.isNotEmpty()],
      }),
      col('name', '联系人', 'text', { placeholder: '请输入类型人(选填)' }),
      col('telphone', '联系方式', 'text', { placeholder: '请输入联系方式(选填)' }),
      ...bookkeeping({ images: editable, files: shown }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '用户', 'supplier'),
      slot('图标'),
      slot('分类', '反馈类型', 'type'),
      slot('其它', '留言内容', 'remarks'),
      slot('其它', '联系人', 'name'),
      slot('其它', '手机', 'telphone'),
      slot('其它', '更新时间', 'up_time'),
    ],
  },
  defaultData: {},
} satisfies TableData
