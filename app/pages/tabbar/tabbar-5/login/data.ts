import { accountCard, newAccountColumns } from '#app/words/account.ts'
import { sheet } from '#app/words/columns.ts'
import { headsAndFields } from '#app/words/heads.ts'
import { ALL_RIGHTS } from '#model/rights.ts'
import type { Own } from '#model/page.ts'
import type { TableData } from '#model/table.ts'
import { tools } from '#app/words/tools.ts'

const columns = newAccountColumns()

export default {
  username: '',
  password: '',
  /** Whether the user has to accept the terms and the privacy policy before he signs in. */
  testCheck: false,
  needPermission: false,
  backurl: '',
  config: {
    title: '用户登录',
    type: 1,
    img1: 'back.png',
    img2: 'index.png',
    img3: '',
    rightIcon: '',
    transparent: true,
  },
  tool: tools('save'),
  permission: { ...ALL_RIGHTS },
  // The rest describes the table of accounts. The sign-in page itself shows no records.
  tbname: 'uni-id-users',
  mainID: 'uid',
  dropId: { uid: '' },
  tb_options: { tbname: '用户', ...sheet(), columns, listMode: accountCard() },
  ...headsAndFields(columns),
} satisfies TableData & Own<'username' | 'password' | 'testCheck' | 'needPermission' | 'backurl'>
