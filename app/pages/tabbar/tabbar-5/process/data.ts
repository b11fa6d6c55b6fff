/*
 * Describes the company table `T_group` by its columns, its card slots and its menu. One list of
 * columns feeds both the table options and `headsAndFields`, whose result is spread into the
 * description. The slots point to columns by id, in their last argument, and the `map` after them
 * sets the type of each slot to `text`, whatever `slot` had put there.
 */
import {
  bookkeeping,
  col,
  labelledSlot,
  noPrint,
  phone,
  sheet,
  shown,
  slot,
  withoutDefaults,
} from '#app/words/columns.ts'
import { headsAndFields } from '#app/words/heads.ts'
import { companyMenu } from '#app/words/menus.ts'
import type { TableData } from '#model/table.ts'

/**
 * Spread or passed into columns that set `isEdit` to false; `as const` keeps the literal type.
 */
const fixed = { isEdit: false } as const

/**
 * Kept in a constant because two parts of the description need the same list.
 */
const columns = withoutDefaults([
  col('groupname', '集团简称', 'text'),
  col('fullname', '全称', 'text', { placeholder: '营业执照上的名称' }),
  col('username', '用户名', 'text'),
  col('industry', '行业', 'autocomplete'),
  col('idea', '理念', 'color', noPrint),
  col('telphone', '电话', 'text', phone),
  col('Other_account', '其它账号', 'text', { ...noPrint, placeholder: '微信、QQ等账号' }),
  col('group_url', '网址', 'text', { placeholder: '完整网址' }),
  col('proveinfo', '认证信息', 'text', noPrint),
  col('stockinfo', '股份信息', 'text', { ...fixed, ...noPrint }),
  col('city', '城市', 'city'),
  col('address', '地址', 'text', { placeholder: '完整地址' }),
  col('status', '状态', 'text', { ...fixed, ...noPrint }),
  col('main_bit', '是否主要', 'radio'),
  ...bookkeeping({
    images: shown,
    files: shown,
    uid: { title: '创始人id', ...fixed },
    gid: fixed,
    sid: fixed,
    lid: fixed,
    f_ids: fixed,
    vis_d: fixed,
    a_ids: fixed,
    p_ids: fixed,
    register_ip: { ...fixed, ...noPrint },
  }),
])

/** An older description of the company table, for the pages in this folder. No other page leads to them. */
export default {
  tbname: 'T_group',
  mainID: 'uid',
  dropId: { _id: '' },
  tb_options: {
    tbname: '流程',
    ...sheet(),
    columns,
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '集团简称', 'groupname'),
      slot('主要', '是否主要', 'main_bit'),
      slot('分类', '行业', 'industry'),
      labelledSlot('内容', '集团全称', 'fullname'),
      labelledSlot('列6', '理念', 'idea'),
    ].map((place) => ({ ...place, type: 'text' })),
  },
  ...headsAndFields(columns),
  drawerData: companyMenu(),
} satisfies TableData
