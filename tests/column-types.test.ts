/** On a slow phone a user fills a field of every type by touch. He double-taps buttons that open or close something. */
import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { Locator } from 'playwright-core'
import { choices, col, field } from '#app/words/columns.ts'
import position from '#app/pages/tabbar/tabbar-5/group/personnel/position/data.ts'
import type { Column } from '#model/table.ts'
import { compose, slowDown, tapTwice, throwWheel } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'
import { useSheet } from './sheets.ts'

const office = useOffice()
const { cell, expectCell } = useSheet(office)

const shown = () => office.mine.shown()
const popup = () => office.mine.page.locator('.van-popup:visible')
const button = (on: Locator, name: string) => on.getByRole('button', { name, exact: true })

/** Milliseconds between the two taps of a double tap: each double tap takes the next of these times. */
const APART = [150, 300, 450]
/**
 * This counter runs on through every double tap in the file, so the pauses go 150, 300, 450, 150
 * and so on. Adding or moving a double tap shifts the pauses of those that follow.
 */
let doubleTaps = 0
const twice = (target: Locator) => tapTwice(target, APART[doubleTaps++ % APART.length])

/**
 * Returns a function that fills the field it is given, as a `fill` must. It taps the last input or
 * textarea, so that in a field with several rows the text goes into the one furthest down.
 */
const type =
  (text: string, letters = '') =>
  async (on: Locator) => {
    await on.locator('input, textarea').last().tap()
    await compose(office.mine.page, letters, text)
  }
const tap = (name: string) => (on: Locator) => on.getByText(name, { exact: true }).tap()
/**
 * Finds both the button that opens the list and the choice itself inside the field, whereas `pick`
 * looks for its record on the page shown.
 */
const choose = (text: string) => async (on: Locator) => {
  await twice(button(on, '候选项'))
  await twice(button(on, text))
}
/**
 * The record card is looked up on whatever page is shown, not inside the field. Waiting for `on`
 * at the end makes sure that the form is visible again before the next field is filled.
 */
const pick = (name: string) => async (on: Locator) => {
  await twice(on.locator('.field-pick'))
  await twice(shown().locator('.record-card', { hasText: name }).first())
  await on.waitFor()
}
/**
 * Waits until no popup is visible, since `popup` matches any visible one and the next step could
 * otherwise find the closing one.
 */
async function confirm(name = '确认') {
  await twice(popup().getByText(name))
  await popup().waitFor({ state: 'hidden' })
}
/**
 * Throws the second wheel, counted as 1 from zero, and confirms wherever it stops. If `throwWheel`
 * gives 07, the result is "-07-", which the caller then looks for in the text of the field or
 * cell.
 */
async function pickDate(on: Locator) {
  await twice(on.locator('.pick-line'))
  const month = await throwWheel(popup().locator('.van-picker-column').nth(1), 100)
  await confirm()
  return `-${month}-`
}

interface Filling {
  /** The form's own column of this type. Without one, `open` adds a column to the form. */
  id?: string
  /**
   * Goes into `col` for a column that the test adds, so it has no effect on an entry that has an
   * `id`.
   */
  more?: Partial<Column>
  /**
   * Fills the field. Returns the text that the field must show afterwards, if the test can't know it before: a thrown
   * wheel may stop at any month.
   */
  fill: (on: Locator) => Promise<string | void>
  /**
   * What the record must hold under the column's id after saving: a plain value, or a matcher
   * where the exact value can't be known.
   */
  stored: unknown
}

const sizes = { items: choices({ 大: 'L', 中: 'M', 小: 'S' }) }
const DAY = /^\d{4}-\d\d-\d\d$/

/**
 * The keys must be the folder names in `app/fields`, which the first test checks. Their order is
 * the order in which the fields are filled.
 */
const fillings: Record<string, Filling> = {
  text: { id: 'jobName', fill: type('质检员', 'zhijian'), stored: '质检员' },
  textarea: { id: 'jobDescribe', fill: type('每批抽检。\n留样。'), stored: '每批抽检。\n留样。' },
  selSupplier: { id: 'structureName', fill: pick('业务部'), stored: '业务部' },
  selSupplierArr: { id: 'attendance', fill: pick('早班'), stored: '早班' },
  selArray: {
    id: 'permission',
    // Ticks one right on the page of rights, confirms, and answers the dialog that follows with
    // 不勾选. The field must be visible again before the next one is filled.
    async fill(on) {
      await twice(on.getByText('共 0 项...'))
      await shown().locator('.rights-rows li', { hasText: '股份' }).getByText('查看').tap()
      await twice(button(shown(), '确定'))
      await twice(button(office.mine.page.locator('.van-dialog'), '不勾选'))
      await on.waitFor()
    },
    stored: [expect.objectContaining({ cnName: '股份' })],
  },
  number: { fill: type('12.50'), stored: '12.50' },
  digit: { fill: type('0'), stored: '0' },
  autocomplete: { more: { source: ['纸', '纸板'] }, fill: type('纸箱'), stored: '纸箱' },
  dropdown: { more: { source: ['纸', '纸板'] }, fill: choose('纸板'), stored: '纸板' },
  calendar: { fill: pickDate, stored: expect.any(Number) },
  datetime: { fill: pickDate, stored: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:00$/) },
  date: { fill: pickDate, stored: expect.stringMatching(DAY) },
  switch: { fill: (on) => on.getByRole('switch').tap(), stored: '1' },
  checkbox: { fill: tap('否'), stored: '1' },
  radio: { fill: tap('否'), stored: '1' },
  checkGroup: {
    more: sizes,
    // Taps 小 before 大, yet expects L before S: the stored list follows the order of `sizes`, not
    // the order of the taps.
    async fill(on) {
      await tap('小')(on)
      await tap('大')(on)
    },
    stored: ['L', 'S'],
  },
  radioGroup: { more: sizes, fill: tap('中'), stored: 'M' },
  city: {
    // The province and its city have the same name, as the stored value shows, so `first()` is
    // needed to settle on one match.
    async fill(on) {
      await twice(on.locator('.pick-line'))
      await popup().getByText('天津市').first().tap()
      await confirm()
    },
    stored: '天津市天津市和平区',
  },
  color: {
    // The press lasts 700 ms, so this tests a long press on the swatch and not a tap. The button
    // of this popup says 确定, not the default of `confirm`.
    async fill(on) {
      await on.locator('.color-swatch').click({ delay: 700 })
      await popup().locator('.color-grid button').nth(9).tap()
      await confirm('确定')
    },
    stored: expect.stringMatching(/^#[0-9A-F]{6}$/),
  },
  array: {
    more: { items: [field('姓名', 'name', '')] },
    async fill(on) {
      await button(on, '增加array').tap()
      await type('沈秋分')(on)
    },
    stored: [{ name: '沈秋分' }],
  },
}

/** fields.test.ts tests pictures and files, and vouchers.test.ts tests the lines of a delivery. */
const testedElsewhere = ['cardArray', 'cardObj', 'file', 'image']

/**
 * The id is the form's own or one made up for the test: `text` gives `jobName`, while `number`
 * gives `a_number`.
 */
const idOf = (kind: string) => fillings[kind]!.id ?? `a_${kind}`
const on = (kind: string) => shown().locator(`[data-field=${idOf(kind)}]`)

const addedKinds = Object.keys(fillings).filter((kind) => !fillings[kind]!.id)
const columns = addedKinds.map((kind) => col(idOf(kind), kind, kind, fillings[kind]!.more))
/**
 * Compares just the fields of the given kinds, so a record may have others as well. For `number`
 * alone it expects `a_number` to be "12.50".
 */
const storedIn = (kinds: string[]) =>
  expect.objectContaining(Object.fromEntries(kinds.map((kind) => [idOf(kind), fillings[kind]!.stored])))

/** Opens the form and adds the missing columns: no table has a field of every type. */
async function open(option: string) {
  // Loading the start page discards the memory of the page, so a second call doesn't meet the
  // columns that the first one added.
  await office.mine.page.goto('/')
  await office.mine.open(`${GROUP}/personnel/position/Edit?${option}&back=1`)
  await on('text').waitFor()
  // The function runs in the browser and gets `columns` as a serialised copy. It walks down Vue's
  // tree of rendered nodes, through `subTree` for components and `children` for the rest, to the
  // first component whose data has `myCol`.
  await office.mine.page.evaluate((missing) => {
    const editorIn = (node: any): any => {
      const { component, children } = node ?? {}
      if (component?.data.myCol) return component.proxy
      if (component) return editorIn(component.subTree)
      return Array.isArray(children) ? children.map(editorIn).find(Boolean) : undefined
    }
    const { columns } = editorIn((document.querySelector('#app') as any)._vnode).fa.tb_options
    // Inserts before the last column, which stays last: a, b, c becomes a, b, the new ones, c.
    columns.splice(-1, 0, ...missing)
  }, columns)
}

/**
 * `textContent` leaves out what is typed into inputs and whether a switch or box is on, so both
 * are read separately.
 */
const textsOf = (kind: string) =>
  on(kind).evaluate((field) => [
    field.textContent,
    ...[...field.querySelectorAll('input, textarea')].map((one) => (one as HTMLInputElement).value),
    ...[...field.querySelectorAll('[aria-checked]')].map((one) => one.getAttribute('aria-checked')),
  ])
const readAll = async () => {
  const texts: Record<string, unknown> = {}
  for (const kind of Object.keys(fillings)) texts[kind] = await textsOf(kind)
  return texts
}

test('a user fills a field of every type by touch, and finds the record as he left it', async () => {
  // A new folder in `app/fields` fails here until its type has a filling or is named in
  // `testedElsewhere`.
  expect([...Object.keys(fillings), ...testedElsewhere].sort()).toEqual(
    readdirSync('app/fields', { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map(({ name }) => name)
      .sort(),
  )
  const { store, find } = office.boss
  await store('T_attClass', { name: '早班' })

  await open(`id=${gid}`)
  await slowDown(office.mine.page)
  for (const [kind, { fill }] of Object.entries(fillings)) {
    const chosen = await fill(on(kind))
    expect(await on(kind).textContent()).toContain(chosen ?? '')
  }
  // Must be read before saving: the reopened form is compared with this state, which also covers
  // fields whose stored value is matched loosely.
  const filled = await readAll()
  await office.mine.save()

  const records = await find('T_position', { jobName: '质检员' })
  expect(records).toEqual([storedIn(Object.keys(fillings))])
  await open(`_id=${records[0]!._id}`)
  await expect.poll(readAll).toEqual(filled)
  expect(office.mine.errors).toEqual([])
})

test('a user fills the cells of a sheet by the same touches as the fields of a form', async () => {
  const { boss, mine } = office
  const all = [...position.tb_options.columns, ...columns]
  // `all` is both the stored list of columns and the source of the column numbers below, so the
  // two must keep the same order.
  await boss.store('Table', { tbname: position.tbname, tb_options: { ...position.tb_options, columns: all } })
  await mine.open(`${GROUP}/personnel/position/Table?id=${gid}&back=1`)
  await cell(0, 0).waitFor()
  const names = await shown().locator('[data-y] [data-x="0"]').allTextContents()
  const row = names.indexOf('员工')
  await slowDown(mine.page)
  // leaves out dropdowns, whose cells work like those of autocompletes
  const kinds = addedKinds.filter((kind) => kind !== 'dropdown')
  for (const kind of kinds) {
    const field = all.findIndex(({ id }) => id === idOf(kind))
    await cell(row, field).tap()
    // The same `fill` works here because it needs no more than a locator, in this case the sheet's
    // value editor.
    const chosen = await fillings[kind]!.fill(shown().locator('.sheet-value'))
    await expectCell(row, field).toContain(chosen ?? '')
    // this closes the keyboard: while it is open, even the first tap on a cell begins to edit it
    await mine.page.evaluate(() => (document.activeElement as HTMLElement).blur())
  }
  await mine.tap('保存')
  await expect.poll(() => boss.find(position.tbname, { jobName: '员工' })).toEqual([storedIn(kinds)])
  expect(mine.errors).toEqual([])
})
