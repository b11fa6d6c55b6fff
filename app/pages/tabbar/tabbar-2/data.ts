/*
 * Describes the table of friends and the sources in which new ones are found. Each source carries
 * a ready query whose projection gives the fields of a company or an account the names that a
 * friend has, so that rows of both kinds fit the same columns and list. `ListAdd.ts` sets the
 * column of `listMode` by position, at index 3, so the order of the slots matters as much as their
 * content.
 */
import {
  birthday,
  bookkeeping,
  checks,
  choices,
  col,
  hidden,
  hiddenAndLocked,
  labelledSlot,
  noPrint,
  phone,
  sheet,
  shown,
  slot,
} from '#app/words/columns.ts'
import { nations, sexIcon } from '#app/words/person.ts'
import { ANY_OWNER, type Filter, type Projection } from '#model/request.ts'
import type { Own, SearchSource } from '#model/page.ts'
import type { TableData } from '#model/table.ts'

/** A table in which the user looks for new friends. `projectObj` turns an account or a company into a friend. */
const source = (
  name: string,
  from: string,
  check: boolean,
  matchObj: Filter,
  projectObj: Projection,
): SearchSource => ({
  name,
  _id: from,
  check,
  zuvEvt: {
    datar: { tbname: from, matchObj, projectObj, M_action: 'ChaXun', page: 1, pageSize: 500 },
    isLoad: 'loading',
    list: [],
  },
})

/** Stored rows keep the kind of contact under this misspelt name. */
const kind = (tpye: string) => ({ tpye })
/**
 * Spread last into both projections, so these values win over earlier ones of the same name.
 * `images: 1` keeps the field of the source row, while the others set a fixed value: `state` '0'
 * is 陌生人, and `uid` and `gid` are not taken over from the source's owner. In the query for
 * companies `birthday` still gets the stored `register_date`, because '$register_date' reads the
 * source row and not the projected one.
 */
const newFriend = { log: [], state: '0', infoCount: '', images: 1, register_date: '', uid: '', gid: '' }

/**
 * Several numbers here are shared with other code. The commands '0', '1' and '4' in `groupArr`
 * equal the `state` that they lead to, whereas '10' and '11' lie outside the states and delete
 * things. Companies get `sex` '3', which is not among the choices of that column; `company.add.ts`
 * and `found.calc.ts` recognise an organisation by it, so no new choice may take that number.
 */
export default {
  tbname: 'T_friend',
  mainID: 'uid',
  endless: { log: 'T_friendLog' },
  tb_options: {
    tbname: '朋友',
    ...sheet(),
    columns: [
      col('nickname', '名称', 'text', {
        selTbname: 'uni-id-users',
        selisEdit: true,
        returnObj: true,
        funs: [checks.isNotEmpty()],
      }),
      col('telphone', '手机', 'text', phone),
      col('telphone1', '电话', 'text', phone),
      col('label', '标签1', 'text'),
      col('label1', '标签2', 'text'),
      col('type', '用户类型', 'autocomplete', { ...hiddenAndLocked, defaultVal: '个人', source: ['个人', '组织'] }),
      col('city', '城市', 'city', hidden),
      col('sex', '性别', 'radioGroup', { defaultVal: 0, items: choices({ 女: '0', 男: '1', 其它: '2' }) }),
      col('birthday', '生日', 'calendar', birthday),
      col('clan', '民族', 'radioGroup', { ...hiddenAndLocked, defaultVal: '1', items: nations() }),
      col('remark', '备注', 'textarea', noPrint),
      col('signature', '个性签名', 'text', hidden),
      col('order', '指令', 'text', hidden),
      col('log', '记录', 'text', hidden),
      col('state', '状态', 'radioGroup', {
        ...hiddenAndLocked,
        items: choices({ 陌生人: '0', 我关注的: '1', 关注我的: '2', 互关的: '3', 黑名单: '4' }),
      }),
      col('infoCount', '消息数', 'text', hidden),
      ...bookkeeping({
        images: shown,
        register_date: { defaultVal: '1610679251' },
        up_time: { defaultVal: '1610679251' },
        uid: { title: '用户ID', defaultVal: '1' },
      }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '昵称', 'nickname'),
      slot('图标', '性别', 'sex'),
      slot('分类', '用户类型'),
      slot('其它', '手机', 'telphone'),
      slot('其它', '城市', 'city'),
      labelledSlot('其它', '个性签名', 'signature'),
      slot('其它', '记录', 'log'),
    ],
  },
  searchTbnames: [
    source(
      '组织',
      'T_group',
      false,
      { gid: ANY_OWNER, sid: '' },
      {
        nickname_fid: '$_id',
        nickname: '$groupname',
        telphone: 1,
        ...kind('组织'),
        city: 1,
        sex: '3',
        birthday: '$register_date',
        clan: '$industry',
        signature: '$idea',
        ...newFriend,
      },
    ),
    source(
      '个人',
      'uni-id-users',
      true,
      { uid: ANY_OWNER },
      {
        nickname_fid: '$_id',
        nickname: 1,
        telphone: 1,
        ...kind('个人'),
        city: 1,
        sex: 1,
        birthday: 1,
        clan: 1,
        signature: 1,
        ...newFriend,
      },
    ),
  ],
  // for `msg-master.vue`, which no page shows yet
  groupArr: [
    { name: '关注TA', _id: '1', content: '确定要关注？' },
    { name: '取消关注', _id: '0', content: '确定要取消关注？' },
    { name: '关小黑屋', _id: '4', content: '你将拒收对方的消息，点击确定继续？' },
    { name: '清空聊天记录', _id: '10', content: '清空聊天记录，不可恢复？确定要清空吗？' },
    { name: '删除并清空记录', _id: '11', content: '删除，不可恢复？确定要删除吗？' },
  ],
  follow: ['follow0.png', 'follow1.png', 'follow2.png', 'follow3.png', 'follow4.png', 'follow5.png'],
  icon: sexIcon(),
} satisfies TableData & Own<'groupArr'>
