/*
 * Checks the text of the print jobs that `draftPrint`, `print9` and `printList` store. A test
 * builds page data from a real table with `page`, queues the partner's card as an answer of
 * `rowsOf` if it needs one, prints, and then reads the job back with `job`, which takes apart what
 * the mocked `zuvData` was given. `da` is shared: the company, the worker and the routes are set
 * anew before each test, but `userInfo` is not.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { places, tableAt } from '#app/tables.ts'
import type { Doc } from '#model/request.ts'
import { UNNAMED } from '#model/sign-in.ts'
import { toast } from '#app/kit/dialogs.ts'
import { da } from '#app/common/data/da.ts'
import { pageData, startLoading } from '#app/common/page/page.ts'
import { draftPrint, print9, printList } from './print.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn(), waitFor: (work: unknown) => work }))
// Without a queued answer no card is found, as for a user who may not see the partner, so names
// have to come from the record.
vi.mock('#app/common/request/request.ts', () => ({
  rowsOf: vi.fn(async () => []),
  zuvData: vi.fn(async () => ({ id: 'job' })),
}))

beforeEach(() => {
  // Forgets the calls but keeps the mocked answer. `job` reads the last call, so without this a
  // test that prints nothing could read the job of the test before it.
  vi.mocked(zuvData).mockClear()
  Object.assign(da, { gid: 'firm', staffData: { name: '小王' } })
  da.pageRout = places.map(({ route, data }) => ({ route, tbname: data.tbname, pageName: [] }))
})

/**
 * `placeOfNumber` picks the field of the record's number from `headArr[1]`. With -1 there is no
 * such field, and the number is printed empty.
 */
async function page(directory: string, placeOfNumber = 3) {
  const route = `pages/tabbar/tabbar-5/group/${directory}`
  const fa = Object.assign(pageData(tableAt(route)), { serialCodeInd: placeOfNumber })
  await startLoading({}, fa, `/${route}/`)
  return fa
}

/**
 * Splits at the same signs by which `print.ts` joins: # between the four parts, € between rows, ￡
 * between cells. It works because those signs are replaced within values. An empty table comes
 * back as one row with one empty cell.
 */
function job() {
  const { printContent, ...rest } = vi.mocked(zuvData).mock.lastCall![0].datar.contentObj as Doc
  const [name, operator, head, lines] = printContent.split('#')
  const table = (text: string) => text.split('€').map((row) => row.split('￡'))
  return { ...rest, name, operator, head: table(head), lines: table(lines) } as Doc
}

const goods = { _id: 'g', name: '纸盒', brand: '白卡', size: '10*10', height: '300', color: '白', existCount: 5 }

describe('a delivery note', () => {
  test('a delivery note names the contact, and has quantities and prices in the unit by which the customer buys', async () => {
    vi.mocked(rowsOf).mockResolvedValueOnce([
      {
        nickname: '茶铺',
        telphone: '0755',
        city: '深圳',
        address: '一街',
        username: '茶铺公司',
        liaisons: [{ name: '李四', telphone: '139' }],
        deliveryMethod: 1001,
        moneyMethod: '1002',
      },
    ])
    // 400 张 at 15 and 2 吨 at 3000 both make 6000; the note shows the second pair. The freight line
    // has no converted quantity, so it keeps its own unit 笔 in spite of its `conUnit`.
    const converted = { conQuantity: 2, conUnitPrice: 3000, conUnit: '吨' }
    const detail = [
      { productId: goods, quantity: 400, unitPrice: 15, unit: '张', amount: 6000, ...converted },
      { name: '运费', quantity: 1, unit: '笔', conUnit: '张' },
    ]
    const sums = { amount: 1980, discount: 40, dueAmount: 1940, register_date: 1700000000000 }
    await draftPrint({ outNumber: 'SP1', supplier_fid: 's', detail, ...sums }, await page('production/outProduct'))
    const { name, operator, head, lines, gid } = job()
    expect([name, operator, gid]).toEqual(['商品出库', '小王', 'firm'])
    expect(head[0].slice(-3)).toEqual(['优惠额', '应收额', '日期'])
    const due = ['40', '1940', '2023-11-15']
    expect(head[1]).toEqual(['SP1', '茶铺', '0755', '深圳一街', '李四', '139', '茶铺公司', '送货', '现结', ...due])
    expect(lines[0].slice(0, 6)).toEqual(['品名/描述', '规格', '比重', '数量', '单价', '单位'])
    expect(lines[1].slice(0, 7)).toEqual(['纸盒白卡白', '10*10', '300', '2', '3000', '吨', '6000'])
    expect(lines[2].slice(0, 6)).toEqual(['运费', '', '', '1', '', '笔'])
    expect(detail[0]!.quantity).toBe(400)
  })

  test('a delivery note says what its goods were when they were sold, also to a user who may not see the goods', async () => {
    const sold = { name: '纸盒', brand: '', color: '', size: '10*10', height: '300' }
    // `productId` is a bare id here, so name and size can come from `sold` alone.
    const detail = [{ productId: 'g', sold, quantity: 4 }]
    await draftPrint({ outNumber: 'SP1', detail }, await page('production/outProduct'))
    expect(job().lines[1].slice(0, 4)).toEqual(['纸盒', '10*10', '300', '4'])
  })

  test('a delivery note names the customer also to a user who may not see the contacts', async () => {
    await draftPrint({ outNumber: 'SP1', supplier: '茶铺', supplier_fid: 's' }, await page('production/outProduct'))
    expect(job().head[1].slice(0, 3)).toEqual(['SP1', '茶铺', ''])
  })

  test('a delivery note leaves out the values that the form suggests for a new contact', async () => {
    // The username is the nickname with an ending, the liaison has the nickname as his name, and
    // telphone and city equal their columns' default values. With no address beside it, the city
    // goes too.
    const made = { username: '李阿姨有限公司', telphone: '1', city: '广东省深圳市', liaisons: [{ name: '李阿姨' }] }
    vi.mocked(rowsOf).mockResolvedValueOnce([{ nickname: '李阿姨', ...made }])
    await draftPrint({ outNumber: 'SP1', supplier_fid: 's' }, await page('production/outProduct'))
    expect(job().head[1].filter(Boolean)).toEqual(['SP1', '李阿姨'])
  })

  test.each([
    ['小满', '小满'],
    [UNNAMED, ''],
  ])('a delivery note of an owner who is called %j is signed %j', async (nickname, signed) => {
    // Without `staffData` the name comes from `signature`, which returns an empty text for the
    // name that new accounts get.
    Object.assign(da, { staffData: '', userInfo: { nickname } })
    await draftPrint({ outNumber: 'SP1', detail: [] }, await page('production/outProduct'))
    expect(job().operator).toBe(signed)
  })

  test('a name or remark with #, € or ￡ does not break the columns of a delivery note', async () => {
    // Name, brand and colour are joined to 3#盒￡€ before the signs are replaced. Left as they are,
    // # would end the part, € the row and ￡ the cell.
    const detail = [{ productId: { ...goods, name: '3#盒', brand: '￡', color: '€' }, remark: 'a;b@c' }]
    await draftPrint({ outNumber: 'SP1', detail }, await page('production/outProduct'))
    expect(job().lines[1][0]).toBe('3＃盒£欧元')
    expect(job().lines[1].at(-1)).toBe('a;b@c')
    // Nine cells: the number and eight for the contact. Without a due amount no sums or date
    // follow.
    expect(job().head[1]).toEqual(['SP1', '', '', '', '', '', '', '', ''])
  })
})

describe('any other record', () => {
  test('a printed record of piece work names the worker, and the goods for which he is paid', async () => {
    const partner = { name: '张三', state: '1', up_time: 1700000000000, telphone: 138 }
    vi.mocked(rowsOf).mockResolvedValueOnce([partner])
    // The work refers to a line of a delivery, which in turn refers to the goods, so the article
    // lies two levels down.
    const detail = [{ productId: { _id: 'out', productId: goods }, quantity: 3, unitpriceoption: '0' }]
    const fa = await page('production/work')
    await print9({ serialNumber: 'JG1', supplier_fid: 'staff', detail }, fa, 'T_staff')
    expect(vi.mocked(rowsOf).mock.lastCall![0]).toMatchObject({ matchObj: { _id: 'staff', gid: 'firm' } })
    const { head, lines } = job()
    expect(head[0].slice(0, 2)).toEqual(['流水号', '名称'])
    expect(head[0].length).toBeLessThanOrEqual(9)
    expect(head[1]).toEqual(expect.arrayContaining(['JG1', '张三', '138', '2023-11-15']))
    const cellOf = (title: string) => lines[1][lines[0].indexOf(title)]
    expect([cellOf('摘要'), cellOf('属性'), cellOf('数量')]).toEqual(['纸盒白卡白', '10*10/300', '3'])
  })

  test('piece work names its goods by their bar code, if that is their name', async () => {
    // The code has thirteen digits, like a time in milliseconds, and must not be printed as a
    // date.
    const coded = { ...goods, name: 6901234567890, brand: '', color: '' }
    await print9({ detail: [{ productId: { _id: 'out', productId: coded } }] }, await page('production/work'))
    const [titles, line] = job().lines
    expect(['出库明细', '摘要'].map((title) => line[titles.indexOf(title)])).toEqual(Array(2).fill('6901234567890'))
  })

  test('a printed pay run shows all that makes up the pay, and no column that is empty in every line', async () => {
    const fa = await page('finance/salary')
    // 3000 + 100 + 200 + 300 + 400 + 50 + 60 - 500 = 3610, the amount below; the 22 days are no
    // part of the sum.
    const paid = { bubbDays: 22, lead: 3000, count: 100, times: 200, sales: 300, after: 400, boon: 50, subsidy: 60 }
    const detail = [
      {
        productId: { _id: 's', name: '张三', sex: '1' },
        minimum: 0,
        ...paid,
        lend: -500,
        attendance: '0',
        amount: 3610,
      },
      { productId: { _id: 't', name: '李四' }, bubbDays: '0', lastSurplus: 20, amount: 20 },
    ]
    expect(await print9({ detail }, fa, 'T_structure')).toEqual({ id: 'job' })
    const [titles, first, second] = job().lines
    // More than nine columns are allowed because this table has `printColumns`: empty ones are
    // dropped instead. 保底额 goes, being 0 in one line and absent in the other.
    expect(titles).toHaveLength(12)
    expect(titles).not.toEqual(expect.arrayContaining(['保底额']))
    // The empty cell belongs to `lastSurplus`, whose column stays because the second line has 20
    // there. In that line the text '0' is printed as well.
    expect(first).toEqual(['张三', '22', '3000', '100', '200', '300', '400', '50', '60', '-500', '', '3610'])
    expect(second.filter(Boolean)).toEqual(['李四', '0', '20', '20'])
  })

  test.each([
    ['finance/salary', 'structure', '结算月'],
    ['personnel/attendance', 'supplier', '统计月'],
  ])(
    'the print of %s names its month and its department, even if the user may not look at departments',
    async (directory, first, title) => {
      // The id makes `recordHead` look for the department's card; none is found, so the name in
      // the record fills the first place.
      const record = { [first]: '车间', [`${first}_fid`]: 'd', salaryDate: 1700000000000, dueAmount: 0 }
      await print9({ ...record, detail: [] }, await page(directory), 'T_structure')
      const { head } = job()
      expect(head[1][head[0].indexOf(title)]).toBe('2023-11')
      expect(head[1][head[0].indexOf('部组名称')]).toBe('车间')
    },
  )

  test('a receipt says how much was received, and names the deliveries that it settles', async () => {
    const fa = await page('finance/inMoney')
    const record = { serialNumber: 'SK1', discount: 5, dueAmount: 95, register_date: 1700000000000 }
    const delivery = {
      _id: 'out',
      supplier: '茶铺',
      storeLocation: '默认',
      type: '商品',
      outNumber: 'SP1',
      names: '礼盒',
    }
    const detail = [{ productId: delivery, amount: 100 }]
    await print9({ ...record, detail }, fa, 'T_groupBook')
    const { head, lines } = job()
    const said = Object.fromEntries(head[0].map((title: string, at: number) => [title, head[1][at]]))
    expect(said).toMatchObject({ 流水号: 'SK1', 优惠额: '5', 实收额: '95', 日期: '2023-11-15' })
    expect(head[0].length).toBeLessThanOrEqual(9)
    expect(lines[0]).toContain('商品出库')
    expect(lines[0]).not.toContain('引用ID')
    expect(lines[1].slice(0, 4)).toEqual(['茶铺', '', '茶铺礼盒', '商品/SP1'])
  })

  test('a record without lines, such as a loan, is printed as one row with its amount, date and reason', async () => {
    const loan = {
      supplier: '张三',
      type: '预支工资',
      cause: '搬家',
      amount: 800,
      startDate: 1700000000000,
      audit: '0',
    }
    await print9({ ...loan, source: '支出', register_ip: '10.0.0.1' }, await page('finance/lendMoney'), 'T_staff')
    // Unlike in the head, a date in a line keeps its time. `source` and `register_ip` get no
    // column.
    expect(job().lines).toEqual([
      ['单位/员工', '类别', '借款事由', '借款金额', '申请日期', '审核'],
      ['张三', '预支工资', '搬家', '800', '2023-11-15 06:13:20', '待处理'],
    ])
  })

  test('an approval names the request that it answers, and not its id', async () => {
    const fa = await page('personnel/audit', -1)
    const leave = { supplier: '沈秋分', cause: '探亲', startDate: 1700000000000 }
    // `referred` maps the id in `productId` to the request and its page; from these the cell takes
    // person, reason and start.
    fa.referred = { l1: { record: leave, page: await page('personnel/holiday') } }
    const approval = { productId: 'l1', tbname: 'T_holiday', type: '请假', audit: '0' }
    const request = '沈秋分 探亲 2023-11-15 06:13:20'
    await print9(approval, fa)
    expect(job().lines[1]).toEqual([request, '请假', '请假', '待处理'])
    await printList([approval], fa)
    expect(job().lines[1]![0]).toBe(request)
  })

  test('a record with more than nine columns to a line is refused, unless its table says which ones to print', async () => {
    const fa = await page('finance/salary')
    // Without this list `print9` counts the columns before it looks at any line, and returns
    // before anything is stored.
    fa.detail.printColumns = undefined
    expect(await print9({ detail: [] }, fa, 'T_structure')).toBe(false)
    expect(toast).toHaveBeenCalledWith('打印终止，打印列不能超过9列')
    expect(zuvData).not.toHaveBeenCalled()
  })

  test('a list says what is left of each debt, and has the title of its page', async () => {
    const debts = { dueAmount: 100, used: 1, rest: 40 }
    await printList([{ supplier: '茶铺', ...debts }], await page('production/outProduct'))
    expect(job().lines[1]).toContain('100（未结40）')
    const fa = await page('finance/inMoney')
    Object.assign(fa, { showsSums: true })
    fa.config.title = '应收列表'
    await printList([{ supplier: '茶铺', dueAmount: 40, up_time: 1700000000000 }], fa)
    expect(job()).toMatchObject({ name: '应收列表' })
    expect(job().lines[1]).toEqual(expect.arrayContaining(['茶铺', '40', '2023-11-15 06:13:20']))
  })

  test('a record without lines or partner prints what there is', async () => {
    // No field holds a number and no partner table is named, so the head shrinks to the title 流水号
    // over an empty cell.
    await print9({ structureName: '仓库' }, await page('structure', -1), undefined)
    expect(job()).toMatchObject({ head: [['流水号'], ['']], lines: [['部组名称'], ['仓库']], result: '' })
  })
})
