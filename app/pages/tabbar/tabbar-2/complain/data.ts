/*
 * Describes the form and the list of complaints about users. The columns define the fields and
 * their checks, and `listMode` picks by id those that a row shows. `Edit.ts` fills in `user` when
 * the complaint starts from a friend's chat, which is why that field can be locked but still
 * visible.
 */
import {
  bookkeeping,
  checks,
  choices,
  col,
  hiddenAndLocked,
  labelledSlot,
  locked,
  editable,
  phone,
  sheet,
  slot,
} from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/**
 * Shared by the complainer and the accused, who are both picked from the accounts. It is spread
 * after the locking options, so its own values win where names coincide.
 */
const anyUser = { selTbname: 'uni-id-users', selisEdit: true, returnObj: true, funs: [checks.isNotEmpty()] }

/**
 * The codes of `type` and `type1` are separate lists: '1004' is 其它 in the first but 暴力恐怖 in the
 * second, where 其它 is '1005'. Each default is the 其它 of its own list.
 */
export default {
  // the space at the end is right: the stored complaints are in a table with this name
  tbname: 'T_complain ',
  mainID: 'uid',
  rights: 'writerAndAdministrator',
  // the title says that files are required, but Edit.ts demands only a text and a type
  upfileTitle: '请上传投诉内容截图或录屏视频(必填)',
  tb_options: {
    tbname: '投诉',
    ...sheet(),
    columns: [
      col('supplier', '投诉人', 'selSupplier', { ...hiddenAndLocked, ...anyUser }),
      col('user', '被投诉人', 'selSupplier', { ...locked, ...anyUser }),
      col('type', '投诉类型', 'radioGroup', {
        defaultVal: '1004',
        items: choices({ 发布不当内容: '1001', 存在侵权: '1002', 冒充他人: '1003', 其它: '1004' }),
        funs: [checks.isNotEmpty()],
      }),
      col('type1', '投诉小类', 'radioGroup', {
        ...hiddenAndLocked,
        defaultVal: '1005',
        items: choices({ 色情: '1001', 违法犯罪: '1002', 赌博: '1003', 暴力恐怖: '1004', 其它: '1005' }),
      }),
      col('remarks', '文字描述', 'textarea', { funs: [checks.isNotEmpty()] }),
      col('name', '联系人', 'text', { funs: [checks.isNotEmpty()] }),
      col('telphone', '手机', 'text', { ...phone, funs: [checks.isNotEmpty()] }),
      ...bookkeeping({ files: { ...editable, funs: [checks.isNotEmpty()] } }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '投诉用户', 'supplier'),
      slot('图标'),
      slot('分类', '投诉类型', 'type'),
      labelledSlot('其它', '被投诉用户', 'user'),
      labelledSlot('其它', '投诉小类', 'type1'),
      labelledSlot('其它', '文字描述', 'remarks'),
      labelledSlot('其它', '联系人', 'name'),
      labelledSlot('其它', '手机', 'telphone'),
    ],
  },
  defaultData: {},
} satisfies TableData
