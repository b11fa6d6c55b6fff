import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { chinaTime, turnClock } from '../clock.ts'
import type { Doc, ZuvEvt } from '../request.ts'
import { checkCatalogue, checkNamed } from './index.ts'
import type { Surroundings, CheckParameters } from './record.ts'

/**
 * The first two lists run in parallel: the title 公司简称 at position 1 belongs to the field
 * `nickname`. Cases refer to a column either by title (`codeCnName`) or by position (`ind`), so
 * moving an entry changes which field they test: 1 is `nickname`, 3 is `jobNum`, 4 is `outNumber`.
 */
const columns = [
  ['客户', '公司简称', '部组编码', '工号', '单号', '金额'],
  ['supplier', 'nickname', 'code', 'jobNum', 'outNumber', 'amount'],
  [0, 1, 2, 3, 4, 5],
] as [string[], string[], number[]]
/**
 * Has neither `quote` nor `tb_options.columns`. `isCalculate` therefore refuses this page, and
 * `isNoRepeat` falls back to empty column settings.
 */
const fa = { tbname: 'T_test', mainID: 'gid' as const, headArr: columns, tb_options: { tbname: '商品出库' } }

const zuvData = vi.fn<(envelope: ZuvEvt) => Promise<any>>()
const ask = vi.fn()
const nextNumber = vi.fn<Surroundings['nextNumber']>()
/**
 * The ids in `da` are what the generators and `isNoRepeat` must put into their requests: the tests
 * below expect `gid: 'G'` there.
 */
const app: Surroundings = { da: { gid: 'G', uid: 'U' }, zuvData, askQuietly: ask, tell: vi.fn(), nextNumber }
/**
 * The `!` means that a misspelled name ends in a TypeError here, not in a failed comparison. The
 * cast lets a case give just the parameters that matter to it.
 */
const run = async (name: string, given: Partial<CheckParameters>) =>
  checkNamed(name)!.run(given as CheckParameters, app)

// Cases with `now`, and `formatDate` without a value, depend on this moment down to the second:
// 08:04:09 on 5 June 2025 in China.
beforeAll(() => turnClock(chinaTime(2025, 6, 5, 8, 4, 9)))
afterAll(() => turnClock())
// Resetting also drops recorded calls, so that `lastCall` cannot come from an earlier test. By
// default no record is found (`false`), and the region of an identity number is known
// (`affectedDocs: 1`). A test that needs another answer sets it after this.
beforeEach(() => {
  zuvData.mockReset().mockResolvedValue(false)
  ask.mockReset().mockResolvedValue({ data: { affectedDocs: 1 } })
})

const range = (minNum: any, maxNum: any) => ({ minNum, maxNum })
const length = (minLength: any, maxLength: any) => ({ minLength, maxLength })
const january = { startTime: '2024-01-01', endTime: '2024-01-31' }

/**
 * If a check returns a `CheckResult`, `expected` is true for a pass, and the message for a failure. If it returns a
 * plain value, such as "AB", `expected` is that value.
 */
test.each<[name: string, str: unknown, more: Partial<CheckParameters>, expected: unknown]>([
  ['isEmpty', ' \n', {}, true],
  ['isEmpty', 0, {}, false],
  ['isNotEmpty', ' ', {}, '不能为空'],
  ['isNotEmpty', 0, {}, true],
  ['isNumber', '', {}, true],
  ['isNumber', ' -1.5e3 ', {}, true],
  ['isNumber', '0xff', {}, true],
  ['isNumber', '12a', {}, '请输入数字'],
  ['isNumRange', -1, range(0, 100), '请输入 0~100之间的值'],
  ['isNumRange', 0, range(0, 100), true],
  ['isNumRange', '100', range(0, '100'), true],
  ['isNumRange', '101', range(0, 100), '请输入 0~100之间的值'],
  ['isNumRange', -5, range('', 100), true],
  ['isNumRange', '12abc', range(20, ''), '请输入 20~之间的值'],
  ['isNumRange', 'abc', range(0, 100), true],
  ['isLength', '一', length(2, 6), '字数介于 2~6 个'],
  ['isLength', '一二三四五六七', length(2, 6), '字数介于 2~6 个'],
  ['isLength', 'abc', length(4, 4), '请输入4位以内字符'],
  ['isLength', 'abc', length(6, 2), '区间参数错误'],
  ['isLength', 'abc', length(-1, 0), '区间参数错误'],
  ['isLength', 'a very long text', length(0, 0), true],
  ['isLength', 1234567, length(2, 6), true],
  ['isTime', '13:04:06', {}, true],
  ['isTime', '130406', {}, true],
  // the bounds themselves pass
  ['isTime', '24:60:60', {}, true],
  ['isTime', '13:04', {}, '时间格式错误！ps:(13:04:06)'],
  ['isTime', '25:00:00', {}, '时间格式错误！ps:(13:04:06)'],
  ['isTime', '13：04：06', {}, true],
  ['isTimeHM', '13:04', {}, true],
  ['isTimeHM', '8：30', {}, true],
  ['isTimeHM', '830', {}, true],
  ['isTimeHM', '2530', {}, '时间格式错误！ps:(13:04)'],
  ['isTimeHM', '13:04:06', {}, '时间格式错误！ps:(13:04)'],
  ['isTimeHM', '', {}, '时间格式错误！ps:(13:04)'],
  ['isDate', '2003/12/05', {}, true],
  ['isDate', '2003-12/05', {}, '日期格式错误！ps:(2023-12-05)'],
  ['isMinDate', '2025-06-04', { minDate: 'now' }, '日期不能早于 now'],
  ['isMinDate', '2025-06-05', { minDate: 'now' }, true],
  ['isMinDate', chinaTime(2025, 6, 4, 23), { minDate: chinaTime(2025, 6, 5, 1) }, '日期不能早于 2025-06-05'],
  ['isMaxDate', '2025/6/6', { maxDate: '2025-06-05' }, '日期不能晚于 2025-06-05'],
  ['isMaxDate', '2025/6/5', { maxDate: '2025-06-05' }, true],
  ['isCheckTime', '2024-02-01', january, '请选择:(2024-01-01~2024-01-31)之间的日期'],
  ['isCheckTime', '2024-01-31', january, true],
  // a time given as a number always passes, and so does every day if the range has no first or no last day
  ['isCheckTime', chinaTime(2030, 1), january, true],
  ['isCheckTime', '2030-1-1', { startTime: '', endTime: '2024-01-31' }, true],
  ['isphone', '13800000000', {}, true],
  ['isphone', '12800000000', {}, '格式有误'],
  ['isphone', '', {}, '格式有误'],
  ['checkFile', 'a/b.jpg', {}, true],
  ['checkFile', 'b.PNG', {}, true],
  ['checkFile', 'b.Jpg', {}, false],
  ['checkFile', 'b.bmp', {}, false],
  ['checkExcelFile', 'b.xlsx', {}, true],
  ['checkExcelFile', 'b.XLSX', {}, false],
  ['isCardID', '110101900507123', {}, '长度或格式错误'],
  ['isCardID', '11010119900507123x', {}, true],
  ['isCardID', '110101196505071234', {}, true],
  ['isCardID', '110101189905071234', {}, '出生日期错误'],
  ['isCardID', '110101199013071234', {}, '出生日期错误'],
  ['Convert26', 0, {}, ''],
  ['Convert26', 26, {}, 'Z'],
  ['Convert26', 28, {}, 'AB'],
  ['Convert26', 52, {}, 'AZ'],
  ['Convert26', 702, {}, 'ZZ'],
  ['Convert26', 703, {}, 'AAA'],
  ['chineseToPinYin', 'A1公司。 绿', {}, 'A1GongSiLv'],
  ['chineseToInitials', 'A1公司', {}, 'AGS'],
  ['chineseToInitials', 'abc', {}, ''],
])('the check %s says of %j with %j: %j', async (name, str, more, expected) => {
  // An answer has one of three forms: a plain boolean, as from `checkFile`, a plain text, as from
  // `Convert26`, or a `CheckResult`. Of a result, a pass is compared as true and a failure by its
  // message, so one column of expected values serves all three.
  const answer = await run(name, { str, ...more })
  const isResult = typeof answer === 'object'
  expect(isResult ? answer.result || answer.msg : answer).toBe(expected)
})

test('the check of an identity number asks the server for the number’s region, and fails if no answer comes', async () => {
  // This number has the right form and a possible birthday, 1990-05-07, so that only the region
  // can fail. The answer counts for one call; the next would get the default again.
  ask.mockResolvedValueOnce({ data: { affectedDocs: 0 } })
  expect(await run('isCardID', { str: '999999199005071234' })).toMatchObject({ msg: '六位地区码错误' })
  expect(ask.mock.lastCall![0].matchObj).toEqual({ 'city.county.countyCode': '999999' })
  // The check must catch the rejection itself and turn it into a message. Otherwise `run` would
  // reject, and the app would have nothing to tell the user.
  ask.mockRejectedValueOnce(new Error())
  expect(await run('isCardID', { str: '110101199005071234' })).toMatchObject({ msg: '验证失败，请检查网络' })
})

// For `isDate`, `data` tells whether the day exists: 2003-02-30 is well-formed, but gives false.
// Times are shown as in China, eight hours ahead of UTC, so moment 0 is 08:00:00, and 20:00 UTC on
// 5 June is 04 on 6 June. `calDayHour` is expected to disregard odd seconds: two days less one
// second are still 2天, and five days less 17 seconds 5天.
test.each([
  ['isDate', { str: '2003-12-05' }, true],
  ['isDate', { str: '2003-02-30' }, false],
  ['formatDate', { str: '', forStr: 'YYYY-MM' }, '2025-06'],
  ['formatDate', { str: undefined }, '25-06-05 08:04:09'],
  ['formatDate', { str: 0, forStr: 'hh:mm:ss' }, '08:00:00'],
  ['formatDate', { str: '2025-06-05', forStr: 'YYYY-M-D' }, '2025-6-5'],
  ['formatDate', { str: '2025/6/5 8:04:09', forStr: 'YYYY-MM-DD h:m' }, '2025-06-05 8:04'],
  ['formatDate', { str: '2025-06-05T20:00:00Z', forStr: 'MM-DD hh' }, '06-06 04'],
  ['formatDate', { str: 'gestern' }, '1970-01-02'],
  ['formatDate', { forStr: 'YYYY/MM/DD' }, 'YYYY/MM/DD'],
  // a year never gets a "-" in front of it, even if the pattern has one
  ['formatDate', { forStr: 'DD-MM-YYYY' }, '05-062025'],
  ['numToChinese', { codeCnName: '金额', fa, myCol: { amount: '12.05' } }, '壹拾贰元零角伍分'],
  ['calDayHour', { startTime: chinaTime(2025, 6, 5, 9), endTime: chinaTime(2025, 6, 5, 18) }, '9小时'],
  ['calDayHour', { startTime: chinaTime(2025, 6, 5, 9), endTime: chinaTime(2025, 6, 5, 9, 30) }, '30分钟'],
  ['calDayHour', { startTime: chinaTime(2025, 6, 5, 9), endTime: chinaTime(2025, 6, 6, 9, 30) }, '1天30分钟'],
  ['calDayHour', { startTime: chinaTime(2025, 6, 5), endTime: chinaTime(2025, 6, 7) - 1000 }, '2天'],
  ['calDayHour', { startTime: chinaTime(2025, 6, 5, 9, 0, 17), endTime: chinaTime(2025, 6, 10, 9) }, '5天'],
  ['calDayHour', { startTime: chinaTime(2025, 6, 5, 9, 0, 59), endTime: chinaTime(2025, 6, 6, 9, 0, 59) }, '1天'],
  ['calDayHour', { startTime: 5000, endTime: 5000 }, ''],
])('%s makes of %j the value %j', async (name, given, data) => {
  expect((await run(name, given as Partial<CheckParameters>)).data).toBe(data)
})

// The two `isCalculate` cases fail at different steps. The first page has no `productId` column,
// so the missing `quote` is reported; the second has one, but the record holds the text 'id' where
// the referred record should be. `guide` has lists at 0 to 2, so both 3 and a missing `condition`
// are refused.
test.each([
  ['numToChinese', { codeCnName: '借款金额', fa, myCol: {} }, '转换失败，列不存在'],
  ['calDayHour', { startTime: 6000, endTime: 5000 }, '转换失败,开始或结束时间为空或0'],
  ['isCalculate', { fa, myCol: {}, funStr: '1+1' }, '计算失败,没有fa.quote,myCol或funStr'],
  [
    'isCalculate',
    { fa: { ...fa, headArr: [['引用'], ['productId'], [0]], quote: {} }, myCol: { productId: 'id' }, funStr: '1' },
    '计算失败,引用数据不是对象',
  ],
  ['guide', { condition: 3 }, '获取失败，只有3条记录'],
  ['guide', {}, '获取失败，只有3条记录'],
])('%s refuses %j and says: %s', async (name, given, msg) => {
  expect(await run(name, given as Partial<CheckParameters>)).toMatchObject({ result: false, msg })
})

describe('no repeats', () => {
  // `ind: 1` makes `nickname` the tested field. `findArray` stands for the values of that column
  // in all rows being edited.
  const given = (myCol: Doc, findArray: unknown[] = []) => ({ str: 'A', findArray, fa, ind: 1, myCol })

  // `rows` is the server's answer and `findArray` the form's own values. The edited row is itself
  // in `findArray`, hence one "A" passes and two fail. The two messages differ by whether the
  // record already has an `_id`.
  test.each([
    ['only the record itself has it', { _id: '1' }, [{ _id: '1' }], [], true],
    ['another record has it, too', { _id: '1' }, [{ _id: '1' }, { _id: '2' }], [], '不能重复'],
    ['a new record has the same text as another', {}, [{ _id: '2' }], [], '不能重复2'],
    ['two of the rows edited together have it', {}, false, ['A', 'B', 'A'], '不能重复'],
    ['one of the rows edited together has it', {}, false, ['A', 'B'], true],
  ])('a text that must not repeat: %s', async (_, myCol, rows, findArray, expected) => {
    zuvData.mockResolvedValue(rows)
    const { result, msg } = await run('isNoRepeat', given(myCol as Doc, findArray))
    expect(result || msg).toBe(expected)
    // The search must stay within the user's organisation and table; otherwise a text used by
    // others would count as a repeat.
    expect(zuvData.mock.lastCall![0].datar).toMatchObject({ tbname: 'T_test', matchObj: { nickname: 'A', gid: 'G' } })
  })
})

describe('numbers', () => {
  // `EngCodeNumber` takes the first key of `matchObj` as the field to fill, so `code` has to stand
  // before `gid`.
  const zuvEvt: ZuvEvt = { datar: { tbname: 'T_test', M_action: 'ChaXun', matchObj: { code: '', gid: 'G' } }, list: [] }
  const code = { codeCnName: '公司简称', len: 4, zuvEvt, tableArray: ['SCB0'], fa }

  test.each<[name: string, given: Partial<CheckParameters>, field: string, lacking: string]>([
    ['EngCodeNumber', { ...code, myCol: { nickname: '生产部' } }, 'code', '转换字母失败'],
    ['jobNumber', { len: '4', ind: 3, fa, myCol: {} }, 'jobNum', '转换失败'],
    ['formCodeNumber', { ind: 4, fa, myCol: { detail: [{}] } }, 'outNumber', '转换失败'],
    ['supplierCodeNumber', { ind: 4, fa, myCol: { supplier_fid: 'own' } }, 'outNumber', '没有客户信息'],
  ])('%s asks the server for the next number, and says what is lacking', async (name, given, field, lacking) => {
    // Three answers in turn: a number, which is passed on as `data`; no number and `isMade` false,
    // which gives the message about what is lacking; no number although `isMade` is true, which
    // gives the general message.
    nextNumber.mockResolvedValue({ number: 'next', isMade: true })
    expect(await run(name, given)).toEqual({ result: true, msg: '转换成功', data: 'next' })
    expect(nextNumber).toHaveBeenCalledWith(expect.objectContaining({ tbname: 'T_test', gid: 'G', field }))
    // Values that are objects are left out of the request. The `formCodeNumber` case, whose record
    // has a `detail` list, puts this to the test.
    expect(nextNumber.mock.lastCall![0].record).not.toHaveProperty('detail')
    nextNumber.mockResolvedValue({ isMade: false })
    expect(await run(name, given)).toMatchObject({ result: false, msg: lacking })
    nextNumber.mockResolvedValue({ isMade: true })
    expect(await run(name, given)).toMatchObject({ result: false, msg: '转换失败' })
  })

  // Both calls end before the server is asked: the first finds '7' in the field, the second finds
  // no name to make a code of.
  test('a record that has a number keeps it, and a code is made only from a name', async () => {
    const typed = await run('formCodeNumber', { ind: 4, fa, myCol: { outNumber: '7' } })
    expect(typed).toEqual({ result: true, msg: '已有数据，取消转换', data: '7' })
    expect(await run('EngCodeNumber', { ...code, myCol: {} })).toMatchObject({ msg: '没有指定转换列或值为空' })
  })
})

describe('the catalogue', () => {
  const entry = (name: string) => checkCatalogue.find((one) => one.name === name)!

  test('the catalogue contains checks, functions that fill a field, and number generators', () => {
    const names = checkCatalogue.map((one) => one.name)
    expect(names).toEqual(expect.arrayContaining(['isNotEmpty', 'numToChinese', 'jobNumber']))
    // Each name that the catalogue offers must lead back to a check, since column settings store
    // nothing but the name.
    expect(names.map(checkNamed)).not.toContain(undefined)
  })

  test('the catalogue shows how a check is written into a column', () => {
    // `str` is missing from the text because the app fills it in. For `EngCodeNumber` the same
    // rule leaves `codeCnName` and `len` of six parameters.
    expect(entry('isNumRange').formatStr).toBe("{name:'isNumRange',param:{minNum:'替换值',maxNum:'替换值'}}")
    expect(entry('EngCodeNumber').formatStr).toBe("{name:'EngCodeNumber',param:{codeCnName:'替换值',len:'替换值'}}")
    expect(entry('isNotEmpty').formatStr).toBe("{name:'isNotEmpty',param:{}}")
    expect(entry('guide')).not.toHaveProperty('paramCnName')
  })

  test('the catalogue finds only its own names', () => {
    // Every plain object inherits `constructor`, so a simple lookup by key would return a function
    // that is no check.
    expect(checkNamed('constructor')).toBeUndefined()
  })
})
