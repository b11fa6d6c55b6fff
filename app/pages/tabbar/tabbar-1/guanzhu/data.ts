/*
 * Describes a table of companies as contacts, with their accounts, terms and a list of groups to
 * choose from. The columns are put together first, because the table options and `headsAndFields`
 * both use them. The company code takes its check from `codeMadeFromName`, a changed copy of one
 * of the general value types.
 */
import { bookkeeping, col, field, hiddenAndLocked, noPrint, sheet, slot, withoutDefaults } from '#app/words/columns.ts'
import { headsAndFields } from '#app/words/heads.ts'
import { placeholderMenu } from '#app/words/menus.ts'
import { payAccountFields } from '#app/words/person.ts'
import type { Own } from '#model/page.ts'
import type { TableData } from '#model/table.ts'
import { valueTypes } from '#app/words/value-types.ts'

/**
 * Each check of this type gets new parameters, the first of them the same text as the title of the
 * `nickname` column. The spreads copy the type and its checks, so the objects from `valueTypes()`
 * keep their own parameters. The name must match exactly: otherwise the list is empty and
 * `groupCode` gets no value type, without an error.
 */
const codeMadeFromName = valueTypes()
  .filter((type) => type.name === '编码(AA01)')
  .map((type) => ({ ...type, funs: type.funs.map((check) => ({ ...check, parameter: ['公司简称', '5'] })) }))

const columns = withoutDefaults([
  col('nickname', '公司简称', 'text'),
  col('username', '公司全称', 'text'),
  col('groupCode', '公司代码', 'text', { valueType: codeMadeFromName }),
  col('birthday', '成立日期', 'calendar'),
  col('liaisons', '联络人', 'array', {
    items: [field('姓名', 'name', '输入姓名'), field('手机号', 'telphone', '联系手机')],
  }),
  col('telphone', '联系电话', 'text'),
  col('city', '城市', 'city'),
  col('address', '地址', 'textarea'),
  col('deliveryMethod', '送货方式', 'radioGroup'),
  col('moneyMethod', '结账方式', 'radioGroup'),
  col('email', '电子邮件', 'text'),
  col('otherAccount', '三方账号', 'array', { items: payAccountFields() }),
  col('payAccount', '结算账号', 'array', { items: payAccountFields() }),
  col('friendid', '辅助id', 'text', hiddenAndLocked),
  ...bookkeeping({ uid: { title: '用户ID' }, register_ip: noPrint }),
])

/**
 * Every group starts out checked. The ids are strings and no positions in the list: they jump from
 * '4' to '13'.
 */
const choice = (name: string, _id: string) => ({ name, _id, checked: true })

/** A contact book by the name 测试 (test). No page shows this table, and no code writes into it. */
export default {
  tbname: 'T_groupBooktest',
  rights: 'members',
  describesPeople: true,
  M_action: 'ChaXun',
  mainID: 'gid',
  ...headsAndFields(columns),
  groupArr1: [
    choice('陌生人', '0'),
    choice('我关注的', '1'),
    choice('关注我的', '2'),
    choice('互关的', '3'),
    choice('黑名单', '4'),
    choice('其它', '13'),
  ],
  drawerData: placeholderMenu(),
  tb_options: {
    tbname: '测试',
    ...sheet(),
    columns,
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '公司简称', 'nickname'),
      slot('图标', '已用'),
      slot('分类', '公司代码', 'groupCode'),
      slot('其它', '公司全称', 'username'),
      slot('其它', '联系电话', 'telphone'),
      slot('其它', '城市', 'city'),
      slot('其它', '地址', 'address'),
      slot('其它', '送货方式', 'deliveryMethod'),
      slot('其它', '结账方式', 'moneyMethod'),
      slot('其它', '电子邮件', 'email'),
    ],
  },
} satisfies TableData & Own<'groupArr1'>
