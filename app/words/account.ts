/** The columns and the card of an account, for profile, sign-in and the search for people. */
import { birthday, bookkeeping, choices, col, hidden, locked, phone, slot } from './columns.ts'
import { nations } from './person.ts'
import type { CardSlot, Column } from '#model/table.ts'

export const accountColumns = (): Column[] => [
  col('username', '用户名', 'text', locked),
  col('nickname', '昵称', 'text'),
  col('sex', '性别', 'radioGroup', {
    defaultVal: 0,
    items: choices({ 女士: '0', 先生: '1' }),
  }),
  col('birthday', '生日', 'calendar', birthday),
  col('telphone', '手机', 'text', phone),
  col('password', '密码', 'text', hidden),
  col('city', '城市', 'city'),
  col('clan', '民族', 'radioGroup', { defaultVal: '1', items: nations() }),
  col('signature', '个性签名', 'textarea'),
  col('login_ip_limit', '登录限制', 'text', hidden),
  col('last_login_ip', '登录IP', 'text', hidden),
  col('last_login_date', '登录时间', 'text', hidden),
  col('my_invite_code', '推广码', 'text', locked),
  col('vipCode', '会员等级', 'text', { ...locked, defaultVal: '0' }),
  col('token', '令牌', 'text', hidden),
  ...bookkeeping({ files: { type: 'text' }, uid: { title: '用户ID' } }),
]

/** A new account gets its member level only when the profile is first saved. */
export const newAccountColumns = () => accountColumns().filter(({ id }) => id !== 'vipCode')

export const accountCard = (): CardSlot[] => [
  slot('主图', '图片', 'images'),
  slot('主题', '昵称', 'nickname'),
  slot('图标', '性别', 'sex'),
  slot('分类', '推广码', 'my_invite_code'),
  slot('其它', '手机', 'telphone'),
  slot('其它', '城市', 'city'),
  slot('其它', '民族', 'clan'),
  slot('其它', '更新时间', 'up_time'),
  slot('其它', '个性签名', 'signature'),
]
