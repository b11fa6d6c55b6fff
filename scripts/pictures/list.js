/** The app's icons, each with the Tabler icon from which the build draws it. A `!` asks for the filled one. */
const green = '#61A706'
/**
 * The ground of the badges audit.png, sex1.png and vip/vip1.png: a new value here recolours all
 * three. The blue tiles, such as menu.png, have a colour of their own, #3d8bdb, and do not follow.
 */
const blue = '#00aaff'
/**
 * Used as the ground of the badge with the exclamation mark. The icons for deleting set their own
 * softer red, #d93a3a, so they keep their colour when this one changes.
 */
const red = '#ff0000'
/**
 * Colours the lines of the plain icons, and is also the ground of the badge follow4.png. A much
 * lighter value would therefore weaken the white glyph on that badge too.
 */
const ink = '#333333'

/**
 * Without a ground, drawIcon leaves the background transparent, and without `part` the icon takes
 * the full 72 pixels. The stroke falls back to 2 units of Tabler's 24, which makes lines of 2 × 72
 * / 24 = 6 pixels. The red icons spread this object and replace its colour, so a change of size
 * here reaches them as well.
 */
const plain = { size: 72, color: ink }
/**
 * The glyph covers 0.64 of the disc: 72 × 0.64, about 46 pixels. The stroke is measured in
 * Tabler's 24 units and shrinks with the glyph, so 2.4 comes out at about 4.6 pixels; with the
 * default of 2 the lines would be thinner still. Filled glyphs, such as `flag!`, have no stroke
 * and ignore it. `shape` must be a key of `shapes` in draw.js.
 */
const badge = (ground) => ({ size: 72, color: '#ffffff', ground, shape: 'disc', part: 0.64, stroke: 2.4 })
/**
 * Twice the size of a badge, with rounded corners: the glyph takes 144 × 0.62, about 89 pixels,
 * and its lines come out at about 6.3. The glyph is white, so rows with a pale ground, such as
 * #f2f3f5, spread the result and set a darker colour. They must do so after the spread, or the
 * white would win.
 */
const tile = (ground) => ({ size: 144, color: '#ffffff', ground, shape: 'tile', part: 0.62, stroke: 1.7 })

/**
 * Each entry pairs one look with the files drawn in it, so icons that belong together change
 * together. The keys are file names, which may contain a folder, and the values are names of
 * Tabler icons. A file name must occur once in the whole list: drawIcons joins the entries into
 * one object, where a later one silently replaces an earlier one. A name that Tabler lacks makes
 * the drawing fail, because its SVG file cannot be read. The empty name of lucency.png draws
 * nothing and leaves 72 transparent pixels each way.
 */
export const icons = [
  // the tabs at the bottom, then the selected tab
  {
    look: { size: 84, color: '#666666' },
    files: {
      'shouye.png': 'home',
      'xiaoxi.png': 'message-circle',
      'work.png': 'layout-grid',
      'wode.png': 'user',
    },
  },
  {
    look: { size: 84, color: green },
    files: {
      'shouye1.png': 'home!',
      'xiaoxi1.png': 'message-circle!',
      'work1.png': 'layout-grid!',
      'wode1.png': 'user!',
    },
  },

  // the top bar, which is white or green
  {
    look: plain,
    files: {
      'back.png': 'chevron-left',
      'index.png': 'home',
      'list.png': 'menu-2',
      'affirm.png': 'check',
      'toggle.png': 'switch-horizontal',
      'push.png': 'plus',
      'read.png': 'checks',
      'friend.png': 'users',
      'webSock.png': 'plug-connected',
      'filtrate.png': 'filter',
    },
  },

  // the tool drawer of the top bar
  {
    look: plain,
    files: {
      'excelout.png': 'table-export',
      'excelin.png': 'table-import',
      'table.png': 'table',
      'save.png': 'device-floppy',
      'getPrinting.png': 'printer',
      'share.png': 'share',
      'gantanhao_h.png': 'info-circle',
      'up.png': 'arrow-up',
      'down.png': 'arrow-down',
      'addGroupBook.png': 'address-book',
      'addStaff.png': 'id-badge-2',
      'editFriend.png': 'pencil',
      'clearInfo.png': 'eraser',
      'follow.png': 'heart-plus',
      'unfollow.png': 'heart-minus',
      'blacken.png': 'user-off',
      'bleach.png': 'user-check',
      'complain.png': 'message-report',
    },
  },
  {
    look: { ...plain, color: '#d93a3a' },
    files: {
      'selectDelete.png': 'trash',
      'allDelete.png': 'trash-x',
      'delFriend.png': 'user-minus',
    },
  },

  // the states of records on cards, in the colours that tables have for these states
  { look: { size: 72 }, files: { 'lucency.png': '' } },
  { look: badge(green), files: { 'qizhi.png': 'flag!', 'pen1.png': 'pencil', 'main.png': 'star!' } },
  { look: badge(red), files: { 'gantanhao.png': 'exclamation-mark' } },
  { look: badge('#c3be18'), files: { 'awaitMin.png': 'clock' } },
  { look: badge(blue), files: { 'audit.png': 'check' } },
  { look: badge(green), files: { 'complete.png': 'checks' } },
  { look: badge('#8a8a8a'), files: { 'used.png': 'lock' } },

  // sex0 to sex4: women, men, others, organisations, unknown
  { look: badge('#ff7e96'), files: { 'sex0.png': 'gender-female' } },
  { look: badge(blue), files: { 'sex1.png': 'gender-male' } },
  { look: badge('#5a5a5a'), files: { 'sex2.png': 'user', 'sex4.png': 'question-mark' } },
  { look: badge('#ffaa00'), files: { 'sex3.png': 'briefcase!' } },

  // follow0 to follow5: a stranger, one whom the user follows, one who follows the user, both, blocked, unknown
  { look: badge('#a6abb3'), files: { 'follow0.png': 'user', 'follow5.png': 'question-mark' } },
  { look: badge(green), files: { 'follow1.png': 'user-heart' } },
  { look: badge('#ffaa00'), files: { 'follow2.png': 'user-up' } },
  { look: badge('#ff7e96'), files: { 'follow3.png': 'heart-handshake' } },
  { look: badge(ink), files: { 'follow4.png': 'user-off' } },

  { look: badge('#a6abb3'), files: { 'vip/vip0.png': 'number-0' } },
  { look: badge(blue), files: { 'vip/vip1.png': 'number-1' } },
  { look: badge(green), files: { 'vip/vip2.png': 'number-2' } },
  { look: badge('#8a63d2'), files: { 'vip/vip3.png': 'number-3' } },
  { look: badge('#ff7e3d'), files: { 'vip/vip4.png': 'number-4' } },
  { look: badge('#e0a100'), files: { 'vip/vip5.png': 'number-5' } },

  {
    look: tile(green),
    files: { 'wode/jianli.png': 'clipboard-text', 'menu/add.png': 'plus', 'menu/list.png': 'list' },
  },
  { look: tile('#3d8bdb'), files: { 'menu.png': 'folder' } },
  { look: tile('#e0a100'), files: { 'menu/await.png': 'hourglass', 'tabbar_3/await.png': 'hourglass' } },
  { look: tile('#7d8597'), files: { 'shezhi.png': 'settings' } },

  // the workbench: customers, staff, goods, production, money
  { look: tile('#d9628a'), files: { 'tabbar_3/kehu.png': 'address-book', 'tabbar_3/gufen.png': 'chart-pie' } },
  {
    look: tile('#3d8bdb'),
    files: {
      'tabbar_3/yuangong.png': 'users',
      'tabbar_3/bumen.png': 'sitemap',
      'tabbar_3/gangwei.png': 'briefcase',
      'tabbar_3/daiyusheding.png': 'adjustments-dollar',
      'tabbar_3/daiyu1.png': 'gift',
      'tabbar_3/banci.png': 'calendar-time',
      'tabbar_3/kaoqinweihu.png': 'clock-edit',
      'tabbar_3/kaoqin.png': 'fingerprint',
    },
  },
  {
    look: tile(green),
    files: {
      'tabbar_3/shangpin.png': 'package',
      'tabbar_3/ruku.png': 'package-import',
      'tabbar_3/chuku.png': 'package-export',
    },
  },
  { look: tile('#e8812e'), files: { 'tabbar_3/jijian.png': 'hammer', 'tabbar_3/tongji.png': 'abacus' } },
  {
    look: tile('#1a9c8c'),
    files: {
      'tabbar_3/shoukuan.png': 'cash-plus',
      'tabbar_3/yingshou.png': 'moneybag-plus',
      'tabbar_3/fukuan.png': 'cash-minus',
      'tabbar_3/yingfu.png': 'moneybag-minus',
      'tabbar_3/jiekuan.png': 'pig-money',
      'tabbar_3/baoxiao.png': 'receipt-yuan',
      'tabbar_3/jiesuan.png': 'wallet',
    },
  },

  {
    look: { ...tile('#f2f3f5'), color: '#666666', stroke: 1.5 },
    files: {
      'upfile.png': 'file-plus',
      'upImage.png': 'photo-plus',
      'clear.png': 'trash',
      'image1.png': 'photo',
    },
  },

  { look: { size: 144, color: '#e0a100', stroke: 1.6 }, files: { 'icon_vip.png': 'crown!' } },
  {
    look: { ...tile('#fff3d6'), color: '#b57f00' },
    files: {
      'icon_signin.png': 'calendar-check',
      'icon_profile.png': 'user-edit',
      'icon_friend.png': 'users-plus',
      'icon_evaluate.png': 'diamond',
      'icon_gift.png': 'cake',
      'icon_score.png': 'coins',
      'icon_other.png': 'gift',
    },
  },
]

/** The pictures of attachments: `scripts/pictures.js` draws, for example, the letters PDF on the colour #d9453a. */
export const fileTypes = {
  '#d9453a': ['PDF'],
  '#3473c9': ['DOC', 'DOCX', 'RTF'],
  '#2f9555': ['XLS', 'XLSX'],
  '#df6b2b': ['PPT', 'PPTX'],
  '#b0468f': ['AI', 'CDR', 'PSD', 'DCR', 'DWG', 'DWT'],
  '#1a9c8c': ['BMP', 'GIF', 'JIF', 'JPG', 'PNG', 'TIFF'],
  '#7a5cc4': ['AIFF', 'AU', 'MP3', 'WAV', 'WMA'],
  '#3d5a80': ['ASF', 'AVI', 'BUP', 'DVD', 'MOV', 'MP4', 'MPEG', 'VOB', 'WMV'],
  '#b58200': ['APK', 'RAR'],
  '#5f6b7a': ['BAT', 'BIN', 'CAT', 'DLL', 'HTML', 'JAVA', 'XML', 'files', 'js'],
}
