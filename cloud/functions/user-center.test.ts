import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { DAY, now, startOfChinaDay, turnClock } from '#model/clock.ts'
import { PROOF_KEY } from '#model/sign-in.ts'
import { ATTEMPTS, countTry } from '#cloud/account/attempts.ts'
import { CODE_COUNTS } from '#cloud/account/code.ts'
import { find, insert, remove } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

/** Written out here and not imported, since they must never change: apps that are installed on phones know them. */
const [SIGNED_IN, REFUSED, WRONG_CODE, CAN_BE_RESTORED] = [0, 1, 2, 3]

let world: Awaited<ReturnType<typeof testServer>>
beforeAll(async () => {
  world = await testServer()
})
// the clock stands still: otherwise a user's wait of two seconds could end during a slow request
beforeEach(() => turnClock(Date.now()))
afterEach(() => {
  turnClock()
  vi.restoreAllMocks()
})

const account = async (action: string, params: object, token = '', address?: string) =>
  (await world.post('user-center', { action, params }, token, address)).body
const login = (username: string, password: string, address?: string) =>
  account('login', { username, password }, '', address)

/** Asks for a code, and reads it in the console: the server prints codes there if no text message service is set up. */
async function codeFor(mobile: string, address?: string) {
  const log = vi.spyOn(console, 'info').mockImplementation(() => {})
  const { status, body } = await world.post('post_duanxin', { mobile }, '', address)
  const line = String(log.mock.lastCall?.[0])
  log.mockRestore()
  if (status !== 200) throw new Error(`${status} ${body.msg}`)
  return line.slice(-6)
}

const proofFor = async (telphone: string) =>
  (await account('checkCode', { telphone, code: await codeFor(telphone) })).proof as string

const wrong = (code: string) => (code === '000000' ? '000001' : '000000')

async function register(mobile: string, password = 'six666') {
  const params = { username: mobile, telphone: mobile, password, nickname: '小Vesi', vipCode: '5', uid: 'x' }
  return account('register', { ...params, code: await codeFor(mobile) })
}

describe('signing up', () => {
  test('a user who signs up with the code sent to his number is signed in, and owns his account', async () => {
    const mobile = '13100000001'
    const params = { username: mobile, password: 'six666' }
    expect(await account('register', { ...params, code: '123456' })).toMatchObject({ code: WRONG_CODE })
    const code = await codeFor(mobile)
    expect(await account('register', { ...params, code: wrong(code) })).toMatchObject({
      code: WRONG_CODE,
      msg: '验证码错误',
    })
    const { token, userInfo } = await account('register', { ...params, code, nickname: '小Vesi', vipCode: '5' })
    expect(userInfo).toMatchObject({ username: mobile, telphone: mobile, nickname: '小Vesi', uid: userInfo._id })
    expect(userInfo.my_invite_code).toMatch(/^[A-Z0-9]{6}$/)
    for (const hidden of ['password', 'token', 'vipCode', 'code']) expect(userInfo).not.toHaveProperty(hidden)
    expect(await account('checkToken', {}, token)).toMatchObject({ code: SIGNED_IN, msg: 'token校验通过', userInfo })
    const again = await account('register', { ...params, code })
    expect(again).toMatchObject({ code: WRONG_CODE }) // a code serves once
  })

  test('a number gets one account, also when two requests sign it up at once', async () => {
    const mobile = '13100000002'
    const params = { username: mobile, password: 'six666', code: await codeFor(mobile) }
    await Promise.all([account('register', params), account('register', params)])
    expect(await find(world.db, 'uni-id-users', { telphone: mobile })).toHaveLength(1)
  })

  test('a code is valid for ten minutes and five guesses, and a phone number gets at most three codes a day', async () => {
    const mobile = '13100000003'
    const noon = startOfChinaDay(now()) + DAY / 2
    turnClock(noon)
    const code = await codeFor(mobile)
    const check = async (typed: string) => (await account('checkCode', { telphone: mobile, code: typed })).msg
    const over = '验证码已失效，请重新获取'
    await Promise.all(Array.from({ length: 5 }, () => check(wrong(code))))
    expect(await check(code)).toBe(over)
    const second = await codeFor(mobile)
    expect(await check(second)).toBe('校验通过！')
    turnClock(noon + 11 * 60_000)
    expect(await check(second)).toBe(over)
    await codeFor(mobile)
    await expect(codeFor(mobile)).rejects.toThrow('429 操作频繁，请次日再试！')
    expect(await find(world.db, CODE_COUNTS, { telphone: mobile })).toMatchObject([{ count: 3 }])
  })
})

test('a stranger who tries many codes, each for another number, has to wait', async () => {
  const check = (at: number) => account('checkCode', { telphone: `131${at}`, code: '1' }, '', '10.3.0.1')
  const replies = await Promise.all(Array.from({ length: 60 }, (_, at) => check(at)))
  expect(replies.map(({ msg }) => msg)).toContainEqual(expect.stringMatching('秒后再试'))
})

test('many users of one network can register in one morning, since only unused codes count towards the limit', async () => {
  const network = '10.5.0.1'
  await insert(world.db, ATTEMPTS, [{ _id: `code ${network}`, count: 49, since: now(), until: 0 }])
  for (const username of ['13200001001', '13200001002', '13200001003']) {
    const params = { username, password: 'six666', code: await codeFor(username, network) }
    expect(await account('register', params, '', network)).toMatchObject({ code: SIGNED_IN })
  }
})

test('after some five hundred unused codes, the server sends only one each half minute', async () => {
  const used = '13200002000'
  const code = await codeFor(used, '10.6.1.0')
  await remove(world.db, ATTEMPTS, { _id: 'codes' })
  await insert(world.db, ATTEMPTS, [{ _id: 'codes', count: 504, since: now(), until: 0 }])
  let strangers = 0
  const send = () => codeFor(`1320000${2000 + ++strangers}`, `10.6.0.${strangers}`)
  await send()
  await expect(send()).rejects.toThrow('429')
  turnClock(now() + 29_000)
  await expect(send()).rejects.toThrow('429')
  turnClock(now() + 1000)
  await send()
  // when a user registers with his code, the server takes it off the count of unused codes
  const params = { username: used, password: 'six666', code }
  expect(await account('register', params)).toMatchObject({ code: SIGNED_IN })
  expect(await find(world.db, ATTEMPTS, { _id: 'codes' })).toMatchObject([{ count: 505 }])
  await remove(world.db, ATTEMPTS, { _id: 'codes' })
})

test('if the text message service does not take a new code, the old one stays valid', async () => {
  const mobile = '13100000021'
  const earlier = await codeFor(mobile)
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const ask = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('', { status: 500 }))
  world.settings.smsUrl = 'http://messages.invalid'
  for (let tries = 0; tries < 4; tries++)
    expect(await world.post('post_duanxin', { mobile })).toMatchObject({
      status: 502,
      body: { msg: expect.stringContaining('发送失败') },
    })
  expect([ask.mock.calls.length, log.mock.calls.length]).toEqual([4, 1])
  world.settings.smsUrl = ''
  expect(await account('checkCode', { telphone: mobile, code: earlier })).toMatchObject({ code: SIGNED_IN })
  await codeFor(mobile)
})

describe('signing in', () => {
  test('users sign in while the text message service is slow to send codes', async () => {
    const { demo } = world.settings
    let [asked, answer] = [0, () => {}]
    const answered = new Promise<Response>((resolve) => (answer = () => resolve(new Response())))
    vi.spyOn(globalThis, 'fetch').mockImplementation(() => (asked++, answered))
    world.settings.smsUrl = 'http://messages.invalid'
    const codes = Array.from({ length: 6 }, (_, at) => world.post('post_duanxin', { mobile: `1310000003${at}` }))
    await expect.poll(() => asked).toBe(6)
    expect(await login(demo.username, demo.password)).toMatchObject({ code: SIGNED_IN })
    answer()
    expect((await Promise.all(codes)).map(({ status }) => status)).toEqual(Array(6).fill(200))
    world.settings.smsUrl = ''
  })

  test('the trial user and the administrator can sign in on a fresh machine', async () => {
    const { demo, administrator } = world.settings
    expect(await login(demo.username, demo.password)).toMatchObject({ code: SIGNED_IN, userInfo: { _id: demo.id } })
    expect(await login(administrator.username, administrator.password)).toMatchObject({ code: SIGNED_IN })
  })

  test('a sign-in ends when the time of its token is over', async () => {
    const { token, tokenExpired } = await register('13100000004')
    expect(await account('checkToken', {}, token)).toMatchObject({ code: SIGNED_IN })
    turnClock(tokenExpired + 1)
    expect(await account('checkToken', {}, token)).toMatchObject({ code: REFUSED })
  })

  test.each([
    ['looks at his lists', (token: string) => world.asking(token)('T_friend', 'ChaXun')],
    ['opens the app', (token: string) => account('checkToken', {}, token)],
  ])('a sign-in lasts for a user who %s every other week, and ends a month after the last time', async (_, use) => {
    const { token } = await login(world.settings.demo.username, world.settings.demo.password)
    for (let weeks = 0; weeks < 8; weeks += 2) {
      turnClock(now() + 14 * DAY)
      await use(token!)
    }
    expect(await account('checkToken', {}, token)).toMatchObject({ code: SIGNED_IN })
    turnClock(now() + 30 * DAY + 1)
    expect(await account('checkToken', {}, token)).toMatchObject({ code: REFUSED })
  })

  test('a sign-in lasts also while the database can store nothing', async () => {
    const { token } = await login(world.settings.demo.username, world.settings.demo.password)
    turnClock(now() + 14 * DAY)
    const full = vi.spyOn(world.db, 'transaction').mockRejectedValue(new Error('no space left on device'))
    const answer = await account('checkToken', {}, token)
    full.mockRestore()
    expect(answer).toMatchObject({ code: SIGNED_IN })
  })

  test('when a user signs out on one phone, the server ends his sign-in there, and keeps those on his other phones', async () => {
    const { demo } = world.settings
    const [mine, another] = [await login(demo.username, demo.password), await login(demo.username, demo.password)]
    expect(await account('logout', {}, mine.token)).toMatchObject({ code: SIGNED_IN })
    expect(await account('checkToken', {}, mine.token)).toMatchObject({ code: REFUSED })
    expect(await account('checkToken', {}, another.token)).toMatchObject({ code: SIGNED_IN })
    expect(await account('logout', {}, `${demo.id}.forged`)).toMatchObject({ code: SIGNED_IN })
    expect(await account('checkToken', {}, another.token)).toMatchObject({ code: SIGNED_IN })
  })

  test('after four wrong passwords a user has to wait; from another address, or with another account, he can sign in', async () => {
    const [mobile, other] = ['13100000005', '13100000006']
    await register(mobile)
    await register(other)
    for (let tries = 0; tries < 4; tries++)
      expect(await login(mobile, 'wrong!', '10.0.0.1')).toMatchObject({ code: REFUSED, msg: '手机号或密码错误' })
    expect((await login(mobile, 'six666', '10.0.0.1')).msg).toMatch('秒后再试')
    expect(await login(other, 'six666', '10.0.0.1')).toMatchObject({ code: SIGNED_IN })
    expect(await login(mobile, 'six666', '10.0.0.2')).toMatchObject({ code: SIGNED_IN })
    turnClock(now() + 3_000)
    expect(await login(mobile, 'six666', '10.0.0.1')).toMatchObject({ code: SIGNED_IN })
  })

  test('an owner at home and a trial user can sign in while a stranger guesses their passwords', async () => {
    const mobile = '13100000020'
    await register(mobile)
    const { demo } = world.settings
    const guessed = [mobile, demo.username].map((username) => ({
      _id: `login ${username}`,
      count: 30,
      at: now(),
      until: now() + 60_000,
    }))
    await insert(world.db, ATTEMPTS, guessed)
    expect((await login(mobile, 'six666', '10.2.0.1')).msg).toMatch('秒后再试')
    expect(await login(mobile, 'six666')).toMatchObject({ code: SIGNED_IN })
    for (let times = 0; times < 6; times++) await login(demo.username, 'mistyped', '10.2.0.2')
    expect(await login(demo.username, demo.password, '10.2.0.2')).toMatchObject({ code: SIGNED_IN })
  })

  test('an office where one user mistypes his password each day does not have to wait', async () => {
    const limits = [{ key: 'login from an office', freeTries: 50, maxSeconds: 900 }]
    for (let day = 0; day < 60; day++) {
      turnClock(now() + DAY + 1000)
      expect(await countTry(world.db, limits)).toBe(0)
    }
    for (let times = 1; times < 50; times++) await countTry(world.db, limits)
    expect(await world.stored(ATTEMPTS, 'login from an office')).toMatchObject({ count: 50, until: 0 })
  })

  test('a user who mistyped his password while the clock was months ahead does not have to wait for months', async () => {
    const limits = [{ key: 'login of tomorrow', freeTries: 1, maxSeconds: 900 }]
    turnClock(now() + 300 * DAY)
    while (!(await countTry(world.db, limits)));
    turnClock()
    expect(await countTry(world.db, limits)).toBe(0)
    expect(await world.stored(ATTEMPTS, limits[0]!.key)).toMatchObject({ count: 1, until: 0 })
  })

  test('a user who signs in takes his own wrong passwords off the count of his office', async () => {
    const [mobile, office] = ['13100000022', '10.0.0.5']
    await register(mobile)
    await insert(world.db, ATTEMPTS, [{ _id: `login from ${office}`, count: 45, since: now(), until: 0 }])
    for (let times = 0; times < 3; times++) {
      for (let slips = 0; slips < 3; slips++) await login(mobile, 'wrong!', office)
      expect(await login(mobile, 'six666', office)).toMatchObject({ code: SIGNED_IN })
    }
    expect(await world.stored(ATTEMPTS, `login from ${office}`)).toMatchObject({ count: 45 })
  })

  test('wrong passwords from all addresses of one home count together', async () => {
    const replies = []
    for (let at = 1; at <= 6; at++) replies.push(await login('13100000098', 'wrong!', `2001:db8:1:2::${at}`))
    expect(replies.at(-1)!.msg).toMatch('秒后再试')
    expect(await login('13100000098', 'wrong!', '2001:db8:1:3::1')).toMatchObject({ msg: '手机号或密码错误' })
  })

  test('a stranger who sends twenty passwords at the same time has only four of them checked', async () => {
    const replies = await Promise.all(
      Array.from({ length: 20 }, (_, at) => login('13100000099', `guess${at}`, '10.0.0.3')),
    )
    expect(replies.filter(({ msg }) => msg === '手机号或密码错误')).toHaveLength(4)
  })

  test.each([[{}], [{ username: { $ne: '' }, password: 'x' }], [{ username: ['13000000002'], password: 'vesko' }]])(
    'a sign-in with %j is refused',
    async (params) => expect(await account('login', params)).toMatchObject({ code: REFUSED }),
  )
})

test('a new password needs a code that was sent to the account’s own number, and ends all sign-ins', async () => {
  const mobile = '13100000007'
  const { token, userInfo } = await register(mobile)
  const foreign = await codeFor('13100000008')
  const reset = (code: string) => account('resetPwd', { uid: userInfo._id, password: 'seven7', code })
  expect(await reset(foreign)).toMatchObject({ code: WRONG_CODE })
  expect(await account('checkToken', {}, token)).toMatchObject({ code: SIGNED_IN })
  const code = await codeFor(mobile)
  expect(await account('checkCode', { telphone: mobile, code })).toMatchObject({ code: SIGNED_IN })
  expect(await reset(code)).toMatchObject({ code: SIGNED_IN })
  expect(await account('checkToken', {}, token)).toMatchObject({ code: REFUSED })
  expect(await login(mobile, 'six666')).toMatchObject({ code: REFUSED })
  expect(await login(mobile, 'seven7')).toMatchObject({ code: SIGNED_IN })
})

test('a user signs in with his new password, however often he has guessed at the old one', async () => {
  const [mobile, home] = ['13100000023', '10.0.0.6']
  const { userInfo } = await register(mobile)
  const tries = [`login ${mobile} ${home}`, `login from ${home}`, `login ${mobile}`]
  const record = { count: 40, since: now(), until: now() + 60_000 }
  await insert(
    world.db,
    ATTEMPTS,
    tries.map((_id) => ({ _id, ...record })),
  )
  expect((await login(mobile, 'six666', home)).msg).toMatch('秒后再试')
  const params = { uid: userInfo._id, password: 'seven7', code: await codeFor(mobile) }
  expect(await account('resetPwd', params, '', home)).toMatchObject({ code: SIGNED_IN })
  expect(await login(mobile, 'seven7', home)).toMatchObject({ code: SIGNED_IN })
})

test('a code can’t change the administrator’s password, which stands in the settings', async () => {
  const { username, password, id } = world.settings.administrator
  const reset = await account('resetPwd', { uid: id, password: 'another', code: await codeFor(username) })
  expect(reset).toMatchObject({ code: REFUSED, msg: '管理员的密码由服务器设置决定' })
  expect(await login(username, password)).toMatchObject({ code: SIGNED_IN })
})

test('a user closes his account and brings it back, each by a code to his phone', async () => {
  const mobile = '13100000009'
  const { token, userInfo } = await register(mobile)
  const ask = (matchObj: object, contentObj: object, by = token) =>
    world.post('ZSGC', { tbname: 'uni-id-users', M_action: 'XiuGai', matchObj, contentObj }, by)
  const closing = { username: `del_${mobile}`, telphone: `del_${mobile}`, writeOff_date: 5 }
  const restoring = { username: mobile, telphone: mobile, writeOff_date: '', activate_date: 5 }
  const proof = async () => ({ [PROOF_KEY]: await proofFor(mobile) })

  expect((await ask({ uid: userInfo._id }, closing)).status).toBe(403)
  const closed = await ask({ uid: userInfo._id }, { ...closing, ...(await proof()) })
  expect(closed).toMatchObject({ status: 200, body: { data: { updated: 1 } } })
  expect(await account('checkToken', {}, token)).toMatchObject({ code: REFUSED })
  expect(await login(mobile, 'six666')).toMatchObject({ code: REFUSED })

  const matchObj = { telphone: `del_${mobile}`, uid: { $ne: 1 } }
  const { data } = await world.visitor('uni-id-users', 'ChaXun', { matchObj })
  expect(data).toMatchObject([{ _id: userInfo._id, username: `del_${mobile}` }])
  expect((await ask({ _id: userInfo._id }, restoring, '')).status).toBe(403)
  const proved = { ...restoring, ...(await proof()) }
  expect((await ask({ _id: userInfo._id }, { ...proved, password: 'short' }, '')).status).toBe(400)
  // the same code also allows a new password
  const restored = await ask({ _id: userInfo._id }, { ...proved, password: 'seven77' }, '')
  expect(restored).toMatchObject({ status: 200, body: { data: { updated: 1 } } })
  expect(await login(mobile, 'six666')).toMatchObject({ code: REFUSED })
  const again = await login(mobile, 'seven77')
  expect(again).toMatchObject({ code: SIGNED_IN })
  // the app saves the whole record, which now has the date on which the account came back
  const whole = { ...again.userInfo, nickname: '回来了' }
  expect(await ask({ _id: userInfo._id }, whole, again.token)).toMatchObject({
    status: 200,
    body: { data: { updated: 1 } },
  })
})

describe('a number with a closed account and a new one', () => {
  const mobile = '13100000039'
  const closing = { username: `del_${mobile}`, telphone: `del_${mobile}`, writeOff_date: 5 }
  const restoring = { username: mobile, telphone: mobile, writeOff_date: '', activate_date: 5 }
  const change = async (_id: string, contentObj: object, by = '') => {
    const proved = { ...contentObj, [PROOF_KEY]: await proofFor(mobile) }
    const { status, body } = await world.post(
      'ZSGC',
      { tbname: 'uni-id-users', M_action: 'XiuGai', matchObj: { _id }, contentObj: proved },
      by,
    )
    return { status, agree: body.agree }
  }
  const closedAccounts = async () =>
    (await world.visitor('uni-id-users', 'ChaXun', { matchObj: { telphone: `del_${mobile}` } })).data
  let old: any, newer: any

  test('a user who registers is first told of his closed account, and may then open a new one', async () => {
    old = await register(mobile)
    await insert(world.db, 'T_group', [{ uid: old.userInfo._id, groupname: '青木工坊' }])
    expect(await change(old.userInfo._id, closing, old.token)).toMatchObject({ status: 200 })
    const params = { username: mobile, password: 'seven7', code: await codeFor(mobile) }
    expect(await account('register', params)).toMatchObject({ code: CAN_BE_RESTORED, proof: expect.any(String) })
    expect(await find(world.db, 'uni-id-users', { telphone: mobile })).toEqual([])
    newer = await account('register', { ...params, anew: true })
    expect(newer).toMatchObject({ code: SIGNED_IN })
  })

  test('a user gets his closed account back when he gives up the new one, which is then closed instead', async () => {
    turnClock(now() + DAY)
    const [_id, other] = [old.userInfo._id, newer.userInfo._id]
    expect(await change(_id, restoring)).toEqual({ status: 409, agree: [other] })
    expect(await account('checkToken', {}, newer.token)).toMatchObject({ code: SIGNED_IN })
    expect(await change(_id, { ...restoring, replaces: other })).toMatchObject({ status: 200 })
    expect(await account('checkToken', {}, newer.token)).toMatchObject({ code: REFUSED })
    expect(await login(mobile, 'six666')).toMatchObject({ code: SIGNED_IN, userInfo: { _id } })
    expect(await closedAccounts()).toMatchObject([{ _id: other }])
  })

  test('of several closed accounts the user gets back the one with a company; after thirty days he gets none', async () => {
    turnClock(now() + 2 * DAY)
    const { token } = await login(mobile, 'six666')
    expect(await change(old.userInfo._id, closing, token)).toMatchObject({ status: 200 })
    expect(await closedAccounts()).toMatchObject([{ _id: old.userInfo._id }])
    // if none of the accounts has founded a company, the user gets back the one with a job
    const [another] = (await insert(world.db, 'uni-id-users', [{ ...closing, writeOff_date: now() - 1000 }])).ids
    await remove(world.db, 'T_group', { uid: old.userInfo._id })
    await insert(world.db, 'T_staff', [{ name_fid: another, gid: 'firm', state: '1' }])
    expect(await closedAccounts()).toMatchObject([{ _id: another }])
    turnClock(now() + 31 * DAY)
    expect(await closedAccounts()).toEqual([])
    expect(await change(old.userInfo._id, restoring)).toMatchObject({ status: 404 })
  })
})

test('a user proves his new phone number and signs in with it; the old number is free again', async () => {
  const [oldNumber, newNumber] = ['13100000010', '13100000011']
  const { token, userInfo } = await register(oldNumber)
  expect(userInfo.vipCode).toBeUndefined()
  const change = (contentObj: object, by = token, _id = userInfo._id) =>
    world.post('ZSGC', { tbname: 'uni-id-users', M_action: 'XiuGai', matchObj: { _id }, contentObj }, by)
  const proved = async (telphone: string) => ({ telphone, [PROOF_KEY]: await proofFor(telphone) })

  expect((await change({ telphone: newNumber })).body.msg).toBe('请先验证手机')
  const { administrator, demo } = world.settings
  expect((await change(await proved(administrator.username))).status).toBe(409)
  const sent = { ...(await proved(newNumber)), signature: '新' }
  expect((await change(sent)).status).toBe(200)
  expect(await world.stored('uni-id-users', userInfo._id)).not.toHaveProperty(PROOF_KEY)
  const moved = await login(newNumber, 'six666')
  expect(moved).toMatchObject({ code: SIGNED_IN, userInfo: { username: newNumber, signature: '新', vipCode: '0' } })
  expect(await login(oldNumber, 'six666')).toMatchObject({ code: REFUSED })
  expect(await register(oldNumber)).toMatchObject({ code: SIGNED_IN })

  const trial = await login(demo.username, demo.password)
  expect((await change(await proved('13100000012'), trial.token, demo.id)).status).toBe(403)
})

test('a stranger can’t take a phone number while a user proves that he owns it', async () => {
  const [mobile, free] = ['13100000013', '13100000014']
  const { token, userInfo } = await register(mobile)
  const take = async (by: string, _id: string, proof?: string) => {
    const contentObj = { telphone: free, ...(proof && { [PROOF_KEY]: proof }) }
    const payload = { tbname: 'uni-id-users', M_action: 'XiuGai', matchObj: { _id }, contentObj }
    return (await world.post('ZSGC', payload, by)).status
  }
  const stranger = await world.person('taker')
  const proof = await proofFor(free)
  expect(await take(stranger.token, stranger.uid)).toBe(403)
  expect(await take(stranger.token, stranger.uid, 'guessed')).toBe(403)
  expect(await take(token, userInfo._id, proof)).toBe(200)
  // a proof serves once
  expect(await take(stranger.token, stranger.uid, proof)).toBe(403)

  const another = '13100000015'
  const signUp = account('register', { username: another, password: 'six666', code: await codeFor(another) })
  const tries = Array.from({ length: 20 }, () =>
    stranger.ask('uni-id-users', 'XiuGai', { matchObj: { _id: stranger.uid }, contentObj: { telphone: another } }),
  )
  expect((await Promise.allSettled(tries)).every(({ status }) => status === 'rejected')).toBe(true)
  expect(await signUp).toMatchObject({ code: SIGNED_IN })
})
