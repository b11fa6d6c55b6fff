/** The private records of the boss and the trial user: their chat, addresses, a resume, feedback and a complaint. */
import { TEXT } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import type { Sheet } from '../sheet.ts'
import { sheet } from '../sheet.ts'
import { ago, minutesAgo } from '../time.ts'

const FOLLOWED = '1'
const MINUTES_A_DAY = 1440

/**
 * The number is the age of the message in minutes, so 2 * 1440 + 190 means a little over two days
 * and three hours ago. The ages must fall from line to line to keep the log in order of time. Both
 * users' logs are built from this one list.
 */
const readMessages: [by: 'boss' | 'trial', minutes: number, text: string][] = [
  ['boss', 2 * MINUTES_A_DAY + 190, '小山茶铺的返单排到哪天了？'],
  ['trial', 2 * MINUTES_A_DAY + 184, '后天下午能出，差烫金'],
  ['boss', 2 * MINUTES_A_DAY + 183, '好，我跟江小雪说一声'],
  ['trial', MINUTES_A_DAY + 70, '白卡纸到了 2500 张，谷雨已经入库'],
  ['boss', MINUTES_A_DAY + 66, '单价对吗？'],
  ['trial', MINUTES_A_DAY + 65, '1.2，和报价一样'],
  ['trial', 95, '中秋蛋糕盒先发了 150 个，剩下的周五'],
  ['boss', 92, '辛苦了 👍'],
]

/**
 * These stay out of the logs that friend builds. The boss sends them through the server's chat
 * call at the end of the run, so they reach the trial user as new messages.
 */
const unreadMessages: typeof readMessages = [
  ['boss', 14, '下午三点开个短会，聊聊拼图盒的磁吸'],
  ['boss', 13, '叫上秋分'],
]

/**
 * Makes one user's copy of a message. The first message has the id 'sendboss0' in both copies, but
 * isItMe is true in the boss's copy and false in the trial user's. The position `at` keeps the ids
 * apart, so it must not repeat within a chat.
 */
const messageOf = (me: string, sender: Doc, [by, minutes, content]: (typeof readMessages)[number], at: number) => ({
  hasBeenSentId: `send${by}${at}`,
  content,
  images: sender.images ?? '',
  nickname_fid: sender._id,
  isItMe: by === me,
  createTime: minutesAgo(minutes),
  contentType: TEXT,
})

/**
 * Builds the row that `me` keeps about the other person: the profile is the other's, while the log
 * holds the messages of both. The people must be listed under the keys 'boss' and 'trial'.
 */
function friend(me: 'boss' | 'trial', people: Record<string, Doc>): Sheet {
  const { _id, nickname, telphone, city, sex, birthday, clan, signature, images } =
    people[me === 'boss' ? 'trial' : 'boss']!
  const log = readMessages.map((message, at) => messageOf(me, people[message[0]]!, message, at))
  const profile = { nickname, telphone, city, sex, birthday, clan, signature, images }
  // The id is given here as nickname_fid, so the books don't look the person up by nickname.
  const row = {
    ...profile,
    nickname_fid: _id,
    tpye: '个人',
    label: '同事',
    state: FOLLOWED,
    log,
    register_date: ago(80),
  }
  return { tbname: 'T_friend', rows: [row] }
}

/**
 * Call this after the users' pictures are set, since the friend's row and the log copy `images`
 * from the user records as they are at that moment.
 */
export const privateSheetsOfBoss = (people: Record<string, Doc>): Sheet[] => [
  friend('boss', people),
  sheet(
    'T_address',
    'recipient phoneNumber city detaileDaddress theDefault classify register_date',
    ['周立夏', '13000001001', '广东省深圳市南山区', '示例路8号2栋3楼', '1', '公司', ago(60)],
    ['周立夏', '13000001001', '广东省深圳市福田区', '示例花园5栋1203', '0', '家', ago(60)],
    ['秦谷雨（代收）', '13000001005', '广东省深圳市南山区', '示例路8号1楼仓库', '0', '仓库', ago(22)],
  ),
  {
    tbname: 'T_resume',
    rows: [
      {
        name: '周立夏',
        sex: '0',
        birthday: '1988-09-03',
        telphone: '13000001001',
        city: '广东省深圳市福田区',
        address: '示例花园5栋1203',
        selfCertify: [{ name: '身份证', certifyNmu: '000000000000010010', address: '示例省示例市' }],
        skillCertify: [{ name: '包装工程 大专', CertifyNmu: '000000201300001', dates: '2013-06-30' }],
        resume: [
          { starDate: '2013-07', endDate: '2018-12', groupName: '示例印刷厂', positionName: '模切机长' },
          { starDate: '2019-02', endDate: '', groupName: '纸鸢盒业', positionName: '总经理' },
        ],
        payAccount: [{ payName: '示例银行', usName: '周立夏', account: '0000 1001' }],
        remark1: '做纸盒十一年，从模切到管一家公司。喜欢把复杂的盒子做简单。',
        salary: '8000',
        position: '总经理,厂长',
        register_date: ago(58),
      },
    ],
  },
]

/**
 * Counts on from the read messages: after eight of those, the ids are 'sendboss8' and 'sendboss9',
 * and none repeats one in the log.
 */
export const unreadMessagesFrom = (boss: Doc) =>
  unreadMessages.map((message, at) => messageOf('boss', boss, message, readMessages.length + at))

/**
 * These sheets are written in the trial user's own session, not the owner's. The ids of both
 * people stand in the rows, so no name has to be looked up.
 */
export const privateSheetsOfTrial = (people: Record<string, Doc>): Sheet[] => [
  friend('trial', people),
  sheet(
    'T_feedBack',
    'supplier supplier_fid type remarks name telphone register_date',
    [
      people.trial!.nickname,
      people.trial!._id,
      '功能问题',
      '希望出库单能一次选中多种商品，现在很方便，谢谢！',
      '林小满',
      '13000001002',
      ago(11, '20:10'),
    ],
    [
      people.trial!.nickname,
      people.trial!._id,
      '界面问题',
      '金额很大的时候字能不能再大一点？',
      '林小满',
      '13000001002',
      ago(3, '21:40'),
    ],
  ),
  {
    tbname: 'T_complain ',
    rows: [
      {
        supplier: people.trial!.nickname,
        supplier_fid: people.trial!._id,
        user: people.boss!.nickname,
        user_fid: people.boss!._id,
        remarks: '试一试投诉怎么写，请忽略。',
        name: '林小满',
        telphone: '13000001002',
        register_date: ago(2, '19:30'),
      },
    ],
  },
]
