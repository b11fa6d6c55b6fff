import {
  bookkeeping,
  col,
  hiddenAndLocked,
  labelledSlot,
  editable,
  phone,
  sheet,
  shown,
  slot,
} from '#app/words/columns.ts'
import { sampleName } from '#app/words/firm-names.ts'
import { companyMenu } from '#app/words/menus.ts'
import type { TableData } from '#model/table.ts'

/**
 * The companies in which users work. Only the founder can change his company. The server would also accept changes by a
 * worker whose position has the right to edit companies, but the form of a position does not offer that right.
 */
export default {
  tbname: 'T_group',
  mainID: 'uid',
  rowsOf: 'companies',
  rights: 'founder',
  isFoundByIdAlone: true,
  addText: '创建组织',
  upfileTitle: '上传证件照片/文件等',
  maxCount: 3,
  tb_options: {
    tbname: '集团',
    ...sheet(),
    columns: [
      col('groupname', '集团简称', 'text'),
      col('fullname', '全称', 'text', { placeholder: '营业执照上的名称', defaultVal: sampleName() }),
      col('industry', '行业', 'text', { defaultVal: '默认' }),
      col('idea', '理念', 'textarea', { defaultVal: '明天会更好' }),
      col('telphone', '电话', 'text', { ...phone, defaultVal: '0755-00000000' }),
      col('Other_account', '其它账号', 'text', { placeholder: '微信、QQ等账号' }),
      col('group_url', '网址', 'text', { placeholder: '完整网址', defaultVal: 'www.' }),
      col('proveinfo', '认证信息', 'text', hiddenAndLocked),
      col('address', '地址', 'textarea'),
      col('status', '状态', 'text', { defaultVal: '1' }),
      col('main_bit', '是否主要', 'radio', { defaultVal: 0 }),
      col('city', '城市', 'city', { defaultVal: '广东省深圳市南山区' }),
      col('username', '用户名', 'text', { ...hiddenAndLocked, defaultVal: '示例用户' }),
      ...bookkeeping({ images: editable, files: editable, up_time: shown, uid: { title: '创始人id' } }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '集团简称', 'groupname'),
      slot('图标', '是否主要', 'main_bit'),
      slot('分类', '行业', 'industry'),
      labelledSlot('内容', '集团全称', 'fullname'),
      labelledSlot('列6', '理念', 'idea'),
      slot('其它', '创建时间', 'register_date'),
    ],
  },
  drawerData: companyMenu('TS_'),
} satisfies TableData
