/*
 * Joins the description of the message table with the state in which a conversation begins. One
 * column list feeds both `headsAndFields` and `tb_options`, so the two can't drift apart.
 * `conversation` is spread last into the exported object, so a top-level name that it shared with
 * the table would replace the table's value. The file extensions in `types` come from the shared
 * `kinds`, in the order voice, picture, video.
 */
import { col, hiddenAndLocked, noPrint, sheet, slot, withoutDefaults } from '#app/words/columns.ts'
import type { Conversation } from '#app/words/conversation.ts'
import { headsAndFields } from '#app/words/heads.ts'
import { kinds, PICTURE, VIDEO, VOICE } from '#model/chat.ts'
import { FILE_LIMIT } from '#model/files.ts'
import type { TableData } from '#model/table.ts'

/**
 * The first argument of `col` is the id of the field, and `listMode` below repeats `sendUsid` and
 * `sendTerminal`, so a renamed column must be renamed there too. Options spread later win over
 * earlier ones: in `_id`, `isEdit: false` stands last and therefore holds whatever the two shared
 * sets say. `gid` is the one column among the hidden ones here that does not take `noPrint`.
 */
const columns = withoutDefaults([
  col('sendUsid', '发送用户', 'text'),
  col('sendTerminal', '发送平台', 'text'),
  col('sendName', '发送终端名', 'text'),
  col('sendTime', '发送时间', 'text'),
  col('order', '是否指令', 'radio'),
  col('content', '内容', 'text'),
  col('contentType', '类型', 'text'),
  col('contentDuration', '时长', 'text'),
  col('receiptUsid', '接收用户', 'text'),
  col('receipTerminal', '接收平台', 'text'),
  col('receipName', '接收终端名', 'text'),
  col('receipTime', '接收时间', 'text'),
  col('register_date', '创建时间', 'calendar', { ...hiddenAndLocked, ...noPrint }),
  col('up_time', '更新时间', 'calendar', { ...hiddenAndLocked, ...noPrint }),
  col('uid', '用户id', 'text', { ...hiddenAndLocked, ...noPrint }),
  col('gid', '集团ID', 'text', hiddenAndLocked),
  col('_id', '_ID', 'text', { ...hiddenAndLocked, ...noPrint, isEdit: false }),
])

/** Commands with the id "-1" do not work yet. */
const messageMenu = [
  { name: '删除', _id: 0, content: '删除成功' },
  { name: '复制', _id: 1, content: '已复制到剪切板' },
  { name: '转发', _id: '-1', content: '开发中...' },
  { name: '添加到订单备注', _id: '-1', content: '开发中...' },
  { name: '转为任务', _id: '-1', content: '开发中...' },
]

/** The page reads only some of these fields: the type `Conversation` says which ones. */
const conversation: Conversation = {
  receipt: {},
  userInfo: {},
  formData: { content: '', limit: 15 },
  msgData: '',
  limit: { Count: 9, Size: FILE_LIMIT, route: '../../../../' },
  sk: { message: '' },
  rec: ['', '', '', ''],
  isLoad: 'more',
  loadingSend: false,
  imgHeight: '1000px',
  showFunBtn: false,
  po1Show: false,
  funList: [{ img: 'static/image1.png', title: '照片', uploadType: 'album' }],
  groupArr: messageMenu,
  types: [kinds[VOICE], kinds[PICTURE], kinds[VIDEO]].map(({ extensions }) => extensions),
  show: false,
  ind: 0,
  scrollTop: 0,

  chatType: 'voice',
  voiceTitle: '按住 说话',
  Recorder: '',
  Audio: '',
  recording: false,
  isStopVoice: false,
  voiceInterval: null,
  voiceTime: 0,
  canSend: true,
  PointY: 0,
  voiceIconText: '正在录音...',
  AudioExam: null,
}

/**
 * Chat messages on their way to the receiver, and print orders for PCs. The chat page does not read this table: it shows
 * the `log` of a friend.
 */
export default {
  tbname: 'T_message',
  mainID: 'uid',
  ...headsAndFields(columns),
  tb_options: {
    tbname: '消息',
    ...sheet(),
    columns,
    listMode: [
      slot('主图'),
      slot('主题', '发送用户', 'sendUsid'),
      slot('图标'),
      slot('分类'),
      slot('其它', '发送平台', 'sendTerminal'),
    ],
  },
  ...conversation,
} satisfies TableData & Conversation
