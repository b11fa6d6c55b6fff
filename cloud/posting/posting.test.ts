import { beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { turnClock } from '#model/clock.ts'
import { CORRECTS_KEY, type Doc } from '#model/request.ts'
import { REMOVED_KEY } from '#model/voucher.ts'
import { count, find, findOne, insert, update, sql } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'
import { voucherOf, vouchers } from './vouchers.ts'
import { Office, type Person, type World } from './testing.ts'

let world: World, boss: Person, clerk: Person, office: Office
const [IN, OUT] = ['T_inProduct', 'T_outProduct']

beforeAll(async () => {
  turnClock(Date.UTC(2025, 0, 15))
  world = await testServer()
  ;[boss, clerk] = [await world.person('boss'), await world.person('clerk')]
  const gid = await world.foundCompany(boss, '甲公司')
  await world.employ(boss, gid, clerk, {
    T_inProduct: { look: true, add: true, edit: true, del: true },
    T_outProduct: { look: true, add: true, edit: true, del: true },
  })
  office = new Office(world, boss, gid)
  await insert(world.db, 'T_groupBook', [{ _id: 'partner', nickname: '松针纸业', gid }])
})
beforeEach(() => turnClock(Date.UTC(2025, 0, 15)))

const goods = async (existCount: unknown = 0, more: Doc = {}) => {
  const { gid } = office
  const [_id] = (
    await insert(world.db, 'T_Product', [{ name: '纸', unit: '张', unitPrice: 2, existCount, gid, ...more }])
  ).ids as [string]
  return { _id, name: '纸', unit: '张' }
}
const line = (productId: unknown, quantity: unknown, more: Doc = {}): Doc => ({
  productId,
  quantity,
  unit: '张',
  unitPrice: 2,
  amount: 10,
  ...more,
})
const voucher = (...detail: Doc[]): Doc => ({
  supplier: '松针纸业',
  supplier_fid: 'partner',
  amount: 10,
  dueAmount: 10,
  detail,
})
const stock = async ({ _id }: Doc) => {
  const { existCount, used } = (await findOne(world.db, 'T_Product', { _id }))!
  return [existCount, used]
}
const reopen = (tbname: string, _id: string) =>
  office.open(tbname, tbname === IN ? 'T_inDetail' : 'T_outDetail', 'T_Product', _id)

describe('a voucher', () => {
  test('a voucher moves stock when it is saved, and by the difference when it is changed', async () => {
    const paper = await goods(5)
    const form = office.new(voucher(line(paper, 10)))
    const { id } = await office.save(IN, form)
    expect(await stock(paper)).toEqual([15, 1])
    expect(form.record).toMatchObject({
      _id: id,
      oldAccount: 10,
      detail: [{ oldQuantity: 10, productId: { existCount: 15 } }],
    })
    expect(await findOne(world.db, IN, { _id: id })).toMatchObject({
      detail: '',
      type: '商品',
      uid: boss.uid,
      gid: office.gid,
    })

    form.record.detail[0].quantity = '12.5000'
    await office.save(IN, form)
    expect(await stock(paper)).toEqual([17.5, 1])
    await office.save(IN, form)
    expect(await stock(paper)).toEqual([17.5, 1])
    expect(await count(world.db, 'T_inDetail', { sid: id })).toBe(1)

    const out = await office.save(OUT, office.new(voucher(line(paper, 4), line(paper, 3))))
    expect(await stock(paper)).toEqual([10.5, 1])
    await office.remove(IN, id)
    expect(await stock(paper)).toEqual([-2, 1])
    await office.remove(OUT, out.id)
    expect(await stock(paper)).toEqual([5, 0])
    expect([await count(world.db, 'T_outDetail', {}), await count(world.db, IN, {})]).toEqual([0, 0])
  })

  test('a voucher moves its goods up in the lists from which users pick goods: only new goods stand above them', async () => {
    const [first, second, unsold] = [await goods(9), await goods(9), await goods(9)]
    for (const [minutes, paper] of [second, first].entries()) {
      turnClock(Date.UTC(2025, 0, 15, 8, minutes))
      await office.save(OUT, office.new(voucher(line(paper, 1))))
    }
    const matchObj = { _id: { $in: [first, second, unsold].map(({ _id }) => _id) }, gid: office.gid }
    const { data } = await boss.ask('T_Product', 'ChaXun', { matchObj, sortText: 'moved_time' })
    expect(data!.map(({ _id }) => _id)).toEqual([first._id, second._id, unsold._id])
    await boss.ask('T_Product', 'TianJia', { contentObj: { gid: office.gid, name: '新品' } })
    const { data: all } = await boss.ask('T_Product', 'ChaXun', {
      matchObj: { gid: office.gid },
      sortText: 'moved_time',
    })
    expect([all![0]!.name, all![1]!._id]).toEqual(['新品', first._id])
  })

  test('a voucher keeps the stored quantity of a line, and moves no stock, when its form sends no quantity', async () => {
    const paper = await goods()
    const form = office.new(voucher(line(paper, 4)))
    const { id: sid } = await office.save(IN, form)
    delete form.record.detail[0].quantity
    await office.save(IN, form)
    expect(await findOne(world.db, 'T_inDetail', { sid })).toMatchObject({ quantity: 4, oldQuantity: 4 })
    expect(await stock(paper)).toEqual([4, 1])
  })

  test('a voucher moves no stock for the lines below a line without goods, until that line gets goods', async () => {
    const [first, third] = [await goods(), await goods()]
    const form = office.new(voucher(line(first, 1), { name: '运费', amount: 5 }, line(third, 3, { unit: '' })))
    const { id, messages } = await office.save(IN, form)
    expect(messages).toEqual(['第3项排在自由填写的明细后面，没有计入'])
    expect([await stock(first), await stock(third)]).toEqual([
      [1, 1],
      [0, undefined],
    ])
    const reopened = await reopen(IN, id)
    expect(reopened.record.detail.map(({ quantity }: Doc) => quantity)).toEqual([1, undefined, 3])
    Object.assign(reopened.record.detail[1], line(first, 2))
    reopened.record.detail[2].unit = '张'
    await office.save(IN, reopened)
    expect([await stock(first), await stock(third)]).toEqual([
      [3, 1],
      [3, 1],
    ])
    await office.remove(IN, id)
    expect([await stock(first), await stock(third)]).toEqual([
      [0, 0],
      [0, 0],
    ])
  })

  test('a voucher tells its user once that its sum leaves out returned goods', async () => {
    const [paper, card] = [await goods(10), await goods(10)]
    const form = office.new(voucher(line(paper, 5), line(card, -2, { amount: -4 })))
    expect((await office.save(OUT, form)).messages).toEqual(['第2项金额小于0，没有计入总额'])
    expect([form.record.amount, (await stock(card))[0]]).toEqual([10, 12])
    expect((await office.save(OUT, form)).messages).toEqual([])
  })

  test('a voucher whose line gets other goods gives the old ones back to the stock, and takes the new ones', async () => {
    const [paper, card] = [await goods(100), await goods(100)]
    const form = office.new(voucher(line(paper, 10)))
    await office.save(OUT, form)
    Object.assign(form.record.detail[0], { productId: card, quantity: 7 })
    await office.save(OUT, form)
    expect([await stock(paper), await stock(card)]).toEqual([
      [100, 0],
      [93, 1],
    ])
  })

  test('a voucher whose line gets other goods gives the old ones back, but takes no new ones if a line above has no goods', async () => {
    const [paper, card] = [await goods(100), await goods(100)]
    const form = office.new(voucher(line(paper, 10)))
    await office.save(OUT, form)
    Object.assign(form.record.detail[0], { productId: card })
    form.record.detail.unshift({ name: '运费', amount: 5 })
    const { messages } = await office.save(OUT, form)
    expect(messages).toEqual(['第2项排在自由填写的明细后面，没有计入'])
    expect([await stock(paper), await stock(card)]).toEqual([
      [100, 0],
      [100, undefined],
    ])
  })

  test('a voucher is refused when it takes more goods than there are, if their stock is counted', async () => {
    const paper = await goods(3, { isStatistics: '1' })
    await office.save(OUT, office.new(voucher(line(paper, 3))))
    await expect(office.save(OUT, office.new(voucher(line(paper, 1))))).rejects.toThrow('存量不足')
  })

  test('a voucher adds the goods that were typed on its lines', async () => {
    const form = office.new(
      voucher(line({ name: '金箔', unit: '张' }, 2), line({ _id: '', name: '银箔', existCount: 5 }, 2)),
    )
    await office.save(OUT, form)
    const [gold, silver] = form.record.detail.map(({ productId }: Doc) => productId)
    expect([await stock(gold), await stock(silver)]).toEqual([
      [-2, 1],
      [3, 1],
    ])
  })

  test('a voucher changes no stock that is written in words and no stock of another company, and says which goods were deleted', async () => {
    const [words, foreign, paper] = [await goods('很多'), await goods(5, { gid: 'other' }), await goods()]
    const form = office.new(voucher(line(words, 1), line(foreign, 1), line({ _id: 'gone' }, 1), line(paper, 4)))
    const { messages } = await office.save(IN, form)
    expect(messages).toEqual([2, 3].map((place) => `第${place}项所选的内容已被删除，存量没有变动`))
    expect([await stock(words), await stock(foreign), await stock(paper)]).toEqual([
      ['很多', undefined],
      [5, undefined],
      [4, 1],
    ])
  })

  test.each([
    ['names no supplier', () => ({ ...voucher(), supplier_fid: '' }), '操作终止，供应商不存在'],
    [
      'has an incomplete line',
      async () => voucher(line(await goods(), 1, { unitPrice: 0 })),
      '操作被取消，第1项内容不完整',
    ],
    [
      'has too large a quantity',
      async () => voucher(line(await goods(), '1e99')),
      '操作被取消，第1项数值超限，最大值:不能超过1千万亿',
    ],
    [
      'brings a line twice',
      async () => {
        const one = { form_key: 'twin', ...line(await goods(), 1) }
        return voucher(one, { ...one })
      },
      '操作被取消，第2项重复',
    ],
  ])('a voucher that %s is not stored', async (_, record, message) => {
    const countBefore = await count(world.db, IN, {})
    await expect(office.save(IN, office.new(await record()))).rejects.toThrow(`422 ${message}`)
    expect(await count(world.db, IN, {})).toBe(countBefore)
  })
})

test.each(vouchers.map(({ title, tbname }) => [title, tbname]))(
  'a voucher is saved with its lines, and deleted with them: %s',
  async (_, tbname) => {
    const { columns, lineTable, itemTable } = voucherOf(tbname)!
    const [itemId] = (await insert(world.db, itemTable, [{ gid: office.gid }])).ids
    const record = { [`${columns[0]!.id}_fid`]: 'somebody', detail: [line({ _id: itemId }, 1), { name: '杂项' }] }
    const { id } = await office.save(tbname, office.new(record))
    expect((await find(world.db, lineTable, { sid: id })).map(({ productId }) => productId)).toEqual(['', itemId])
    await office.remove(tbname, id)
    expect([await count(world.db, tbname, { _id: id }), await count(world.db, lineTable, { sid: id })]).toEqual([0, 0])
  },
)

describe('a user', () => {
  test('a user who may add vouchers, but not look at goods, moves stock and can’t add goods', async () => {
    const paper = await goods()
    await office.by(clerk).save(IN, office.new(voucher(line(paper, 4))))
    expect(await stock(paper)).toEqual([4, 1])
    const typed = office.new(voucher(line(paper, 1), line({ name: '私货' }, 1)))
    await expect(office.by(clerk).save(IN, typed)).rejects.toThrow('添加失败！')
    expect(await stock(paper)).toEqual([4, 1])
  })

  test('a user who may not look at goods changes a voucher, and its lines keep their goods', async () => {
    const paper = await goods()
    const { id } = await office.save(IN, office.new(voucher(line(paper, 4))))
    const form = await reopen(IN, id)
    Object.assign(form.record.detail[0], { productId: '', quantity: 6 })
    await office.by(clerk).save(IN, form)
    expect(await stock(paper)).toEqual([6, 1])
    expect((await reopen(IN, id)).record.detail[0].productId._id).toBe(paper._id)
  })

  test.each([
    ['add', 'change', { add: true }],
    ['edit', 'delete', { edit: true }],
  ])('a user who may only %s vouchers can %s none', async (right, action, rights) => {
    const keeper = await world.person(`may only ${right}`)
    await world.employ(boss, office.gid, keeper, { [IN]: rights })
    const { id } = await office.save(IN, office.new(voucher(line(await goods(), 4))))
    const attempt =
      action === 'change' ? office.by(keeper).save(IN, await reopen(IN, id)) : office.by(keeper).remove(IN, id)
    await expect(attempt).rejects.toThrow('权限不足')
  })

  test('a user reaches no voucher of another company', async () => {
    const stranger = await world.person('stranger')
    const other = new Office(world, stranger, await world.foundCompany(stranger, '乙公司'))
    const { id } = await office.save(IN, office.new(voucher()))
    await expect(other.by(clerk).save(IN, office.new(voucher()))).rejects.toThrow('权限不足')
    // from the answer a stranger can't tell whether there is such a voucher
    await expect(other.save(IN, await reopen(IN, id))).rejects.toThrow('404')
    await other.remove(IN, id)
    expect(await count(world.db, IN, { _id: id })).toBe(1)
    await expect(office.by({ ...clerk, token: '' }).remove(IN, id)).rejects.toThrow('401')
  })
})

test('a user can delete stored items of a wage scheme, but no stored lines of a delivery', async () => {
  const items = { detail: [{ productId: 'a' }, { productId: 'b' }] }
  const [wage, out] = [office.new({ name: '计件岗', ...items }), office.new(voucher(line(await goods(), 1)))]
  for (const [tbname, lineTable, { record }, left] of [
    ['T_wage', 'T_wageDetail', wage, ['b']],
    [OUT, 'T_outDetail', out, [expect.any(String)]],
  ] as const) {
    const { id: sid } = await office.save(tbname, { record })
    record[REMOVED_KEY] = [record.detail.shift()._id]
    await office.save(tbname, { record })
    expect((await find(world.db, lineTable, { sid })).map(({ productId }) => productId)).toEqual(left)
  }
})

describe('a save whose answer got lost', () => {
  test('a save whose answer got lost is made once, however often it is sent', async () => {
    const paper = await goods()
    const form = office.new(voucher(line(paper, 4), line({ name: '新品' }, 1)))
    const first = await office.save(IN, form, { isLost: true })
    const others = await Promise.all([1, 2, 3].map(() => office.send({ tbname: IN, ...form.last })))
    expect(others.map(({ id }) => id)).toEqual([first.id, first.id, first.id])
    expect(others[0]).toEqual(first)
    await office.save(IN, form)
    expect(await stock(paper)).toEqual([4, 1])
    expect(await stock(form.record.detail[1].productId)).toEqual([1, 1])
    expect(await count(world.db, 'T_inDetail', { sid: first.id })).toBe(2)
  })

  test('a save whose answer got lost repeats its messages when the phone asks for the answer later', async () => {
    const form = office.new(voucher(line({ _id: 'gone' }, 1), line(await goods(), -2, { amount: -4 })))
    Object.assign(form.record, { supplier_fid: 'gone' })
    const { messages } = await office.save(IN, form, { isLost: true })
    expect(messages).toHaveLength(3)
    expect((await office.askForLostAnswer(IN, form)).messages).toEqual(messages)
    form.last = undefined
    expect((await office.save(IN, form)).messages).toEqual([])
  })

  test('a save whose answer got lost repeats its messages even if it changed an older voucher', async () => {
    const [paper, card] = [await goods(), await goods()]
    const form = office.new(voucher(line(paper, 19.6)))
    await office.save(IN, form)
    form.record.detail = [{ name: '运费' }, { ...form.record.detail[0], quantity: 15.3 }, line(card, 1)]
    form.record.supplier_fid = 'gone'
    const { messages } = await office.save(IN, form, { isLost: true })
    expect(messages).toEqual([
      expect.stringContaining('已被删除，本单只保留名称'),
      ...[2, 3].map((at) => `第${at}项排在自由填写的明细后面，没有计入`),
    ])
    expect((await office.askForLostAnswer(IN, form)).messages).toEqual(messages)
    expect(await stock(paper)).toEqual([19.6, 1])
  })

  test('a save whose answer got lost can be corrected by a user who may only add vouchers', async () => {
    const adder = await world.person('adder')
    await world.employ(boss, office.gid, adder, { T_inProduct: { add: true } })
    const paper = await goods()
    const form = office.new(voucher(line(paper, 4)))
    for (const quantity of [4, 4, 5]) {
      form.record.detail[0].quantity = quantity
      await office.by(adder).save(IN, form, { isLost: true })
    }
    expect(await stock(paper)).toEqual([5, 1])
  })

  test('if the answer to a save got lost, a user who may only change vouchers can ask whether his change is stored', async () => {
    const editor = await world.person('editor')
    await world.employ(boss, office.gid, editor, { T_inProduct: { edit: true } })
    const { id } = await office.save(IN, office.new(voucher(line(await goods(), 4))))
    const form = await reopen(IN, id)
    form.record.names = '改'
    await office.by(editor).save(IN, form, { isLost: true })
    expect((await office.by(editor).askForLostAnswer(IN, form)).id).toBe(id)
  })

  test('a user who may only add vouchers, and gets no answer to his save, can correct the voucher only for a day, and only until a colleague saves it', async () => {
    const adder = await world.person('late adder')
    await world.employ(boss, office.gid, adder, { T_inProduct: { add: true } })
    const paper = await goods()
    const form = office.new(voucher(line(paper, 4)))
    const { id } = await office.by(adder).save(IN, form, { isLost: true })
    await office.by(adder).askForLostAnswer(IN, form)
    form.last = undefined
    const saveAgain = (save_key: string) => {
      form.record.detail[0].quantity++
      return office.by(adder).save(IN, { record: { ...form.record, save_key } }, { isLost: true })
    }
    turnClock(Date.UTC(2025, 0, 16, 1))
    await expect(saveAgain(form.record.save_key)).rejects.toThrow('403')
    turnClock(Date.UTC(2025, 0, 15))
    const opened = await office.open(IN, 'T_inDetail', 'T_Product', id)
    await office.save(IN, opened)
    const saveAfterColleague = async () => saveAgain((await world.stored(IN, id))!.save_key)
    await expect(saveAfterColleague()).rejects.toThrow('403')
    // restoring a backup writes all rows in one transaction, as these statements do
    await world.db.transaction(async (tx) => {
      await tx.query(sql`update "T_inProduct" set doc = doc`)
      await tx.query(sql`update form_keys set made = made`)
      await tx.query(sql`update migrations set name = name`)
    })
    await expect(saveAfterColleague()).rejects.toThrow('403')
    expect(await stock(paper)).toEqual([4, 1])
  })

  test('a save whose answer got lost can’t be corrected by removing a line for which a worker has been paid meanwhile', async () => {
    const form = office.new(voucher(line(await goods(9), 4), line(await goods(9), 1)))
    const { id: sid } = await office.save(OUT, form, { isLost: true })
    await update(world.db, 'T_outDetail', { sid }, { used: 1 })
    form.record.detail.pop()
    await expect(office.save(OUT, form)).rejects.toThrow('不能删除已经被使用的记录')
    expect(await count(world.db, 'T_outDetail', { sid })).toBe(2)
  })

  test('a save whose answer got lost can’t be corrected by removing lines that a colleague has stored', async () => {
    const { id: sid } = await office.save(OUT, office.new(voucher(line(await goods(9), 4), line(await goods(9), 1))))
    const { record } = await reopen(OUT, sid)
    record[CORRECTS_KEY] = [record.detail.pop().save_key]
    await office.by(clerk).save(OUT, { record })
    expect(await count(world.db, 'T_outDetail', { sid })).toBe(2)
  })

  test('a save whose answer got lost can be corrected again and again, and stores one voucher', async () => {
    const [paper, card] = [await goods(), await goods()]
    const form = office.new(voucher(line(paper, 4), line(card, 1)))
    const { id } = await office.save(IN, form, { isLost: true })
    form.record.detail = [{ ...form.record.detail[0], quantity: 5 }]
    await office.save(IN, form, { isLost: true })
    form.record.detail.push(line(card, 8))
    expect((await office.save(IN, form)).id).toBe(id)
    expect([await stock(paper), await stock(card)]).toEqual([
      [5, 1],
      [8, 1],
    ])
    expect(await count(world.db, 'T_inDetail', { sid: id })).toBe(2)
  })
})

describe('a form that is out of date', () => {
  test('a form that is out of date does not undo what a colleague has saved since', async () => {
    const paper = await goods()
    const { id } = await office.save(IN, office.new(voucher(line(paper, 4))))
    const [mine, his] = [await reopen(IN, id), await reopen(IN, id)]
    his.record.detail[0].quantity = 6
    await office.save(IN, his)
    await expect(office.save(IN, mine)).rejects.toThrow('已被其他人修改')
    const answer = await office.remove(IN, id)
    await expect(office.save(IN, his)).rejects.toThrow('已被删除')
    // a phone that has missed the answer deletes again
    await expect(office.remove(IN, id)).resolves.toEqual(answer)
    expect(await stock(paper)).toEqual([0, 0])
  })

  test('a form that is out of date does not change a settled delivery or settle it again, and a delivery with paid work can’t be deleted', async () => {
    const sold = await office.save(OUT, office.new(voucher(line(await goods(), 4))))
    const openForm = await reopen(OUT, sold.id)
    const settles = (dueAmount = 10, more: Doc = {}) => line({ _id: sold.id, dueAmount }, 1, { unit: '笔', ...more })
    const receipt = () => office.new(voucher(settles()))
    const twice = voucher(settles(), settles())
    await expect(office.save('T_inMoney', office.new(twice))).rejects.toThrow('第2项重复')
    const { id } = await office.save('T_inMoney', receipt())
    expect(await findOne(world.db, OUT, { _id: sold.id })).toMatchObject({ used: 1, existCount: 1 })
    await expect(office.save('T_inMoney', receipt())).rejects.toThrow('第1项已经被其它记录使用')
    const renamed = { matchObj: { _id: id }, contentObj: { names: '月结', discount: 0 } }
    expect(await boss.ask('T_inMoney', 'XiuGai', renamed)).toMatchObject({ updated: 1 })
    await expect(office.save(OUT, openForm)).rejects.toThrow('已经被使用')
    await expect(office.remove(OUT, sold.id)).rejects.toThrow('不能删除已经被使用的记录，')
    const settledForm = await reopen(OUT, sold.id)
    settledForm.record.names = '月结'
    await office.save(OUT, settledForm)
    for (const change of [{ discount: 1, dueAmount: 9 }, { supplier_fid: 'another' }]) {
      const changed = { record: { ...settledForm.record, ...change } }
      await expect(office.save(OUT, changed)).rejects.toThrow('已经被使用')
      const plain = { matchObj: { _id: sold.id }, contentObj: change }
      await expect(boss.ask(OUT, 'XiuGai', plain)).rejects.toThrow('已经被使用')
    }
    const unchanged = { names: '年结', dueAmount: '10', supplier_fid: 'partner' }
    expect(await boss.ask(OUT, 'XiuGai', { matchObj: { _id: sold.id }, contentObj: unchanged })).toMatchObject({
      updated: 1,
    })
    await office.remove('T_inMoney', id)
    expect(await findOne(world.db, OUT, { _id: sold.id })).toMatchObject({ used: 0, existCount: 0 })

    // The first line of this receipt names no delivery. So the receipt does not settle the delivery on its second line
    // either, and another receipt can settle that delivery.
    const form = office.new(voucher({ name: '运费' }, settles()))
    await office.save('T_inMoney', form)
    const other = await office.save('T_inMoney', receipt())
    await office.save('T_inMoney', form)
    const another = await office.save(OUT, office.new(voucher()))
    Object.assign(form.record.detail[0], line({ _id: another.id, dueAmount: 10 }, 1, { unit: '笔' }))
    await expect(office.save('T_inMoney', form)).rejects.toThrow('第2项已经被其它记录使用')
    await office.remove('T_inMoney', other.id)
    await office.remove('T_inMoney', form.record._id)

    const work = { ...voucher(line(openForm.record.detail[0], 4)), supplier_fid: 'worker' }
    const paidWork = await office.save('T_work', office.new(work))
    await expect(office.remove(OUT, sold.id)).rejects.toThrow('不能删除已经被使用的记录')
    const corrected = await reopen(OUT, sold.id)
    corrected.record.detail[0].quantity = 6
    expect((await office.save(OUT, corrected)).messages).toEqual(['第1项已按4计件，请核对记工'])
    expect((await office.save(OUT, corrected)).messages).toEqual([])
    corrected.record.detail[0].quantity = 4
    expect((await office.save(OUT, corrected)).messages).toEqual([])
    await office.remove('T_work', paidWork.id)
    await office.remove(OUT, sold.id)
  })
})

test('a delivery keeps the names of a customer and goods that a colleague has just deleted, and the user reads of the deletion', async () => {
  const { gid } = office
  const paper = { ...(await goods(5)), brand: '双胶', size: '787*1092' }
  const contentObj = { gid, nickname: '昙花纸行' }
  const { id: supplier_fid } = await boss.ask('T_groupBook', 'TianJia', { contentObj })
  const form = office.new({ ...voucher(line(paper, 1)), supplier: '昙花纸行', supplier_fid })
  await boss.ask('T_Product', 'ShanChu', { matchObj: { _id: paper._id, gid } })
  await boss.ask('T_groupBook', 'ShanChu', { matchObj: { _id: supplier_fid, gid } })
  const { id, messages } = await office.save(OUT, form)
  expect(messages).toEqual(['客户“昙花纸行”已被删除，本单只保留名称', '第1项所选的内容已被删除，存量没有变动'])
  const reopened = await reopen(OUT, id)
  expect(reopened.record).toMatchObject({ supplier: '昙花纸行', detail: [{ name: '纸双胶', size: '787*1092' }] })
  expect((await office.save(OUT, reopened)).messages).toEqual([])
})

test('a line keeps the name and size that its article had when it was sold, until the user chooses another article', async () => {
  const paper = { ...(await goods(5)), brand: '双胶', size: '787*1092', height: '80' }
  const matchObj = { _id: paper._id, gid: office.gid }
  const change = (contentObj: Doc) => boss.ask('T_Product', 'XiuGai', { matchObj, contentObj })
  await change({ brand: '双胶', size: '787*1092', height: '80' })
  const { id } = await office.save(OUT, office.new(voucher(line(paper, 1))))
  await change({ size: '889*1194', height: '100' })
  const soldOn = async () => (await reopen(OUT, id)).record.detail[0].sold
  const reopened = await reopen(OUT, id)
  reopened.record.detail[0].sold = { size: '1*1' }
  await office.save(OUT, reopened)
  expect(await soldOn()).toEqual({ name: '纸', brand: '双胶', size: '787*1092', height: '80', color: '' })
  reopened.record.detail[0].productId = { ...(await goods(5)) }
  await office.save(OUT, reopened)
  expect(await soldOn()).toMatchObject({ name: '纸', size: '' })
})

test('a line copies no long text from its article, and a delivery of articles with a million characters is refused', async () => {
  const { gid } = office
  const sell = async (contentObj: Doc, lines: number) => {
    const { id: _id } = await boss.ask('T_Product', 'TianJia', { contentObj: { gid, name: '纸', ...contentObj } })
    return office.save(OUT, office.new(voucher(...Array.from({ length: lines }, () => line({ _id }, 1)))))
  }
  const { id: sid } = await sell({ brand: '白'.repeat(1000) }, 2)
  expect(await find(world.db, 'T_outDetail', { sid })).toMatchObject([{ sold: '' }, { sold: '' }])
  await expect(sell({ existCount: ['9'.repeat(1_000_000)] }, 20)).rejects.toThrow('413')
})

describe('a receipt', () => {
  const settles = (id: string, seen: unknown, more: Doc = {}) =>
    voucher({ ...line({ _id: id, dueAmount: seen }, 1, { unit: '笔' }), ...more })
  const storeDebt = async (dueAmount: unknown) => (await office.save(OUT, office.new({ ...voucher(), dueAmount }))).id

  test.each([
    ['settles a debt to the cent', 100.5, '100.50', {}, undefined],
    ['settles a debt for less than is owed', 100, 100, { amount: 90 }, undefined],
    ['is refused when the debt has changed since its form was opened', 130, 100, {}, '第1项的金额已改为130'],
    ['is refused when its form does not say how much the debt was', 100, undefined, {}, '第1项的金额已改为100'],
    ['is refused when its amount for a debt is 0', 100, 100, { amount: 0 }, '第1项内容不完整'],
  ])('a receipt %s', async (_, owed, seen, more, refusal) => {
    const id = await storeDebt(owed)
    const saved = office.save('T_inMoney', office.new(settles(id, seen, more)))
    if (refusal) await expect(saved).rejects.toThrow(refusal)
    else await saved
    expect((await findOne(world.db, OUT, { _id: id }))!.used).toBe(refusal ? undefined : 1)
  })

  test('a receipt is refused when the debt was deleted', async () => {
    const id = await storeDebt(100)
    await office.remove(OUT, id)
    await expect(office.save('T_inMoney', office.new(settles(id, 100)))).rejects.toThrow('第1项已被删除')
  })

  test.each([
    ['付款方', OUT, 'T_inMoney'],
    ['收款方', IN, 'T_outMoney'],
  ])('money from or to one partner (%s) settles no vouchers of another partner', async (title, tbname, money) => {
    const owed = async () => (await office.save(tbname, office.new({ ...voucher(), dueAmount: 100 }))).id
    const foreign = office.new({ ...settles(await owed(), 100), supplier_fid: 'another' })
    await expect(office.save(money, foreign)).rejects.toThrow('操作被取消，第1项属于松针纸业')
    const { id } = await office.save(money, office.new(settles(await owed(), 100)))
    const contentObj = { supplier: '别家', supplier_fid: 'another' }
    const change = boss.ask(money, 'XiuGai', { matchObj: { _id: id }, contentObj })
    await expect(change).rejects.toThrow(`不能修改 ${title}`)
    const storedReceipt = await office.open(money, 'T_inMoneyDetail', tbname, id)
    Object.assign(storedReceipt.record, contentObj)
    await expect(office.save(money, storedReceipt)).rejects.toThrow('第1项属于松针纸业')
    await office.remove(money, id)
  })

  test('a receipt keeps its sum when its form has not loaded all lines', async () => {
    const items = await Promise.all([5000, 600, -20].map(storeDebt))
    const detail = items.map((id, at) => settles(id, [5000, 600, -20][at], { amount: [5000, 600, -20][at] }).detail[0])
    const { id } = await office.save('T_inMoney', office.new({ ...voucher(...detail), discount: 20, dueAmount: 5580 }))
    const form = await office.open('T_inMoney', 'T_inMoneyDetail', OUT, id)
    Object.assign(form.record, { detail: [], names: '月结', amount: 0, dueAmount: -20 })
    await office.save('T_inMoney', form)
    const expected = { names: '月结', amount: 5600, dueAmount: 5580, oldAccount: 5580 }
    expect(form.record).toMatchObject(expected)
    expect(await findOne(world.db, 'T_inMoney', { _id: id })).toMatchObject(expected)
  })
})

describe('numbers', () => {
  test('numbers run on, and a form whose number was taken gets the next free one', async () => {
    const number = async (record: Doc) => {
      const form = office.new({ ...voucher(), ...record })
      await office.save('T_outMoney', form)
      return form.record.serialNumber
    }
    expect([await number({}), await number({})]).toEqual(['FK25011001', 'FK25011002'])
    expect(await number({ serialNumber: 'FK25011002' })).toBe('FK25011003')
    expect(await number({ serialNumber: 'FK25011007' })).toBe('FK25011007')
    turnClock(Date.UTC(2025, 1, 10))
    expect(await number({})).toBe('FK25021008')
    const many = await Promise.all(Array.from({ length: 20 }, () => number({ serialNumber: 'FK25021009' })))
    expect(new Set(many).size).toBe(20)
  })

  test('a number that the user has typed stays, and a generated number depends on how many vouchers the partner has', async () => {
    const [partner] = (await insert(world.db, 'T_groupBook', [{ gid: office.gid, groupCode: 'YD', nickname: '云朵' }]))
      .ids
    const number = async (record: Doc) => {
      const form = office.new({ ...voucher(), supplier_fid: partner, ...record })
      await office.save(IN, form)
      return form.record.orderNums
    }
    expect(await number({ orderNums: 'YD-1001' })).toBe('YD-1001')
    expect(await number({ orderNums: 'YD-1001' })).toBe('YD-1001')
    expect(await number({ orderNums: 'YD-1001', form_numbers: ['orderNums'] })).toBe('YD-1003')
    expect(await number({})).toBe('')
  })
})

describe('writes without the form of a voucher', () => {
  test('a new employee or department gets the next free number if the number on its form is already taken', async () => {
    const { gid } = office
    const add = async (tbname: string, record: Doc, generated: string[] = []) => {
      const contentObj = { gid, ...record, ...(generated.length && { form_numbers: generated }) }
      return world.stored(tbname, (await boss.ask(tbname, 'TianJia', { contentObj })).id!)
    }
    const staff = { name: '小满', jobNum: '1001' }
    const [first, withNextNumber] = [await add('T_staff', staff), await add('T_staff', staff, ['jobNum'])]
    expect([first, withNextNumber].map((one) => one!.jobNum)).toEqual(['1001', '1002'])
    const codes = await Promise.all(
      ['模切', '美签', '面漆'].map((structureName) =>
        add('T_structure', { structureName, structureNumber: 'MQ00' }, ['structureNumber']),
      ),
    )
    expect(codes.map((one) => one!.structureNumber).sort()).toEqual(['MQ00', 'MQ01', 'MQ02'])
    expect(withNextNumber).not.toHaveProperty('form_numbers')
  })

  test('a request that deletes a voucher also moves the stock back, and no request can delete only its lines', async () => {
    const paper = await goods()
    const { id } = await office.save(IN, office.new(voucher(line(paper, 4))))
    const openForm = await reopen(IN, id)
    await boss.ask(IN, 'XiuGai', { matchObj: { _id: id }, contentObj: { names: '补货' } })
    await expect(office.save(IN, openForm)).rejects.toThrow('已被其他人修改')
    await expect(boss.ask('T_inDetail', 'ShanChu', { matchObj: { sid: id } })).rejects.toThrow(
      '不能删除已经保存过的项。',
    )
    const change = (contentObj: Doc) => boss.ask('T_inDetail', 'XiuGai', { matchObj: { sid: id }, contentObj })
    await change({ productId: (await goods())._id, sid: 'another', quantity: '4', remark: '急', oldQuantity: 9 })
    expect(await findOne(world.db, 'T_inDetail', { sid: id })).toMatchObject({ productId: paper._id, remark: '急' })
    await expect(change({ quantity: 5 })).rejects.toThrow('不能修改已经保存过的项。')
    await expect(change({ $push: { quantity: 5 } })).rejects.toThrow('不能修改已经保存过的项。')
    await expect(boss.ask('T_Product', 'ShanChu', { matchObj: { _id: paper._id } })).rejects.toThrow('已经被使用')
    const matchObj = { _id: id, used: { $ne: 1 }, gid: office.gid }
    const stranger = await world.person('passer-by')
    await expect(stranger.ask(IN, 'ShanChu', { matchObj })).rejects.toThrow('权限不足')
    expect(await boss.ask(IN, 'ShanChu', { matchObj })).toEqual({ affectedDocs: 1 })
    expect([await stock(paper), await count(world.db, 'T_inDetail', { sid: id })]).toEqual([[0, 0], 0])
  })

  test('a discount entered in a spreadsheet is taken off the sum that the voucher has now, not off the old sum in the spreadsheet', async () => {
    const form = office.new(voucher(line(await goods(), 4)))
    const { id } = await office.save(OUT, form)
    form.record.detail.push(line(await goods(), 1, { amount: 30 }))
    Object.assign(form.record, { amount: 40, dueAmount: 40 })
    await office.save(OUT, form)
    const sheet = { matchObj: { _id: id, gid: office.gid }, contentObj: { discount: 5, dueAmount: 5 } }
    const sums = { amount: 40, dueAmount: 35 }
    expect(await boss.ask(OUT, 'XiuGai', sheet)).toEqual({ updated: 1, data: [sums] })
    expect(await world.stored(OUT, id)).toMatchObject({ discount: 5, ...sums })
  })

  describe('the sum of a voucher', () => {
    const sell = async () => {
      const form = office.new({
        ...voucher(line(await goods(), 5), { name: '运费', amount: 7 }),
        amount: 999,
        dueAmount: 1,
      })
      return (await office.save(OUT, form)).id
    }
    const sums = async (_id: string) => {
      const { amount, dueAmount } = (await world.stored(OUT, _id))!
      return [amount, dueAmount]
    }
    const named = { $nin: ['', null] }

    test('a voucher has the sum of its lines, whatever sum its form has sent', async () =>
      expect(await sums(await sell())).toEqual([17, 17]))

    test.each([
      ['another price on a line', 'XiuGai', { productId: named }, { unitPrice: 3 }, 22],
      ['another amount on a line', 'XiuGai', { productId: named }, { amount: 40 }, 47],
      ['an added line', 'TianJia', {}, { name: '包装', amount: 3 }, 20],
      ['a deleted line', 'ShanChu', { name: '运费' }, undefined, 10],
    ] as const)(
      '%s changes the sum of a voucher, and is refused if the voucher is settled',
      async (_, action, which, content, total) => {
        const [openVoucher, settledVoucher] = [await sell(), await sell()]
        await office.save(
          'T_inMoney',
          office.new(voucher(line({ _id: settledVoucher, dueAmount: 17 }, 1, { amount: 17 }))),
        )
        const write = (sid: string) =>
          boss.ask('T_outDetail', action, {
            matchObj: { sid, ...which },
            contentObj: content && { ...content, ...(action === 'TianJia' && { sid, gid: office.gid }) },
          })
        await write(openVoucher)
        expect(await sums(openVoucher)).toEqual([total, total])
        await expect(write(settledVoucher)).rejects.toThrow('本条记录已经被使用，不能修改。')
        expect(await sums(settledVoucher)).toEqual([17, 17])
      },
    )

    test('a request that gives several vouchers a discount lowers what is due on each of them', async () => {
      const ids = [await sell(), await sell()]
      await boss.ask(OUT, 'XiuGai', { matchObj: { _id: { $in: ids }, gid: office.gid }, contentObj: { discount: 2 } })
      expect(await Promise.all(ids.map(sums))).toEqual([
        [17, 15],
        [17, 15],
      ])
    })

    test('a voucher keeps its sum when another company writes lines for it', async () => {
      const stranger = await world.person('scribbler')
      const [gid, sid] = [await world.foundCompany(stranger, '丁公司'), await sell()]
      await stranger.ask('T_outDetail', 'TianJia', { contentObj: { gid, sid, amount: 1000 } })
      expect(await sums(sid)).toEqual([17, 17])
      await office.save(OUT, office.new({ ...(await world.stored(OUT, sid))!, detail: [] }))
      expect(await sums(sid)).toEqual([17, 17])
    })
  })

  test('a user deletes no goods that a colleague enters on a voucher at the same moment', async () => {
    const turns = Array.from({ length: 10 }, async () => {
      const paper = await goods()
      const saving = office.save(IN, office.new(voucher(line(paper, 4))))
      const removing = boss.ask('T_Product', 'ShanChu', { matchObj: { _id: paper._id, used: { $ne: 1 } } })
      const [{ messages }] = await Promise.all([saving, removing.catch(() => {})])
      // if the goods were deleted before the voucher was saved, the user who saves it reads that they are gone
      expect(await count(world.db, 'T_Product', { _id: paper._id })).toBe(messages.join().includes('已被删除') ? 0 : 1)
    })
    await Promise.all(turns)
  })

  test('a user can’t delete a company or a contact that has vouchers', async () => {
    const gid = await world.foundCompany(boss, '丙公司')
    const otherOffice = new Office(world, boss, gid)
    const contact = async (nickname: string) =>
      (await boss.ask('T_groupBook', 'TianJia', { contentObj: { gid, nickname } })).id!
    const [partnerId, otherId] = [await contact('云朵'), await contact('白鹭')]
    const { id } = await otherOffice.save(OUT, otherOffice.new({ ...voucher(), supplier_fid: partnerId }))
    const remove = (tbname: string, _id: string) => boss.ask(tbname, 'ShanChu', { matchObj: { _id } })
    const both = boss.ask('T_groupBook', 'ShanChu', { matchObj: { _id: { $in: [partnerId, otherId] } } })
    await expect(both).rejects.toThrow('云朵：不能删除')
    await remove('T_groupBook', otherId)
    await expect(remove('T_groupBook', partnerId)).rejects.toThrow('不能删除已经被使用的记录，')
    await expect(remove('T_group', gid)).rejects.toThrow('不能删除已经被使用的记录，')
    await otherOffice.remove(OUT, id)
    await remove('T_groupBook', partnerId)
    await remove('T_group', gid)
  })
})

test('the formula by which a user has converted units is stored once', async () => {
  const paper = await goods()
  const converted = { formula: '入库数量*2', conUnit: '吨', conQuantity: 2, conUnitPrice: 1 }
  for (const _ of [1, 2])
    await office.save(IN, office.new(voucher(line(paper, 4, converted), line(paper, 4, converted))))
  const found = await find(world.db, 'T_formula', { sid: paper._id })
  expect(found).toMatchObject([{ tbname: IN, formula: '入库数量*2', unit: '张', conUnit: '吨', gid: office.gid }])
})
