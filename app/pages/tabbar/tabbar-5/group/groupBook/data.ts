import {
  bookkeeping,
  checks,
  choices,
  confidentialBut,
  col,
  empty,
  field,
  labelledSlot,
  locked,
  phone,
  sheet,
  shown,
  slot,
} from '#app/words/columns.ts'
import { payAccountFields } from '#app/words/person.ts'
import type { TableData } from '#model/table.ts'

/** The contacts' bank accounts are also shown to colleagues who make payments. */
const toPay = confidentialBut('T_outMoney')

/** The customers and suppliers of a company. */
export default {
  tbname: 'T_groupBook',
  keptInUse: '',
  describesPeople: true,
  // an exported list has these, too: colleagues use it to call, write to or pay customers and suppliers
  exportsToo: ['liaisons', 'birthday', 'email', 'otherAccount', 'payAccount'],
  tb_options: {
    tbname: '集团联系人',
    ...sheet(),
    columns: [
      col('nickname', '公司简称', 'selSupplier', {
        selTbname: 'uni-id-users',
        selisEdit: true,
        returnObj: true,
        funs: [checks.isLength(2, 6), checks.isNotEmpty(), checks.isNoRepeat()],
      }),
      col('username', '公司全称', 'text', { placeholder: '营业执照上的名称', funs: [checks.isNotEmpty()] }),
      col('groupCode', '公司代码', 'text', {
        ...locked,
        funs: [checks.fills('EngCodeNumber', { codeCnName: '公司简称', len: 5 })],
      }),
      col('birthday', '成立日期', 'calendar', { yearsBack: 10, defaultVal: Date.UTC(2000, 9, 1, 9, 18, 36) }),
      col('liaisons', '联络人', 'array', {
        items: [
          field('姓名', 'name', '输入姓名'),
          field('职务', 'position', '职务'),
          field('性别', 'sex', '性别', { source: choices({ 男: '1', 女: '0' }) }),
          field('手机号', 'telphone', '联系手机', { inputmode: 'tel' }),
          field('QQ', 'QQ', '业务QQ', { inputmode: 'numeric' }),
        ],
        funs: [checks.isNotEmpty()],
      }),
      col('telphone', '联系电话', 'text', { ...phone, defaultVal: '1' }),
      col('city', '城市', 'city', { defaultVal: '广东省深圳市', funs: [checks.isNotEmpty()] }),
      col('address', '地址', 'textarea'),
      col('deliveryMethod', '送货方式', 'radioGroup', {
        defaultVal: '1003',
        items: choices({ 送货: '1001', 邮寄: '1002', 自取: '1003' }),
        funs: [checks.isNotEmpty()],
      }),
      col('moneyMethod', '结账方式', 'radioGroup', {
        defaultVal: '1002',
        items: choices({ 月结: '1001', 现结: '1002', 季结: '1003', 年结: '1004' }),
        funs: [checks.isNotEmpty()],
      }),
      col('email', '电子邮件', 'text', { placeholder: '电子邮箱地址' }),
      col('otherAccount', '三方账号', 'array', {
        ...toPay,
        items: [
          field('APP名', 'payName', '微信/QQ等'),
          field('备注名', 'usName', '备注或真实姓名等'),
          field('账号', 'account', '微信号/QQ号等'),
        ],
      }),
      col('payAccount', '结算账号', 'array', { ...toPay, items: payAccountFields() }),
      ...bookkeeping({ up_time: shown, uid: { title: '用户ID' }, lid: empty }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '公司简称', 'nickname'),
      slot('图标', '已用'),
      slot('分类', '公司代码', 'groupCode'),
      slot('其它', '公司全称', 'username'),
      labelledSlot('其它', '联系电话', 'telphone'),
      slot('其它', '城市', 'city'),
      slot('其它', '地址', 'address'),
      slot('其它', '送货方式', 'deliveryMethod'),
      slot('其它', '结账方式', 'moneyMethod'),
    ],
  },
} satisfies TableData
