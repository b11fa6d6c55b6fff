import { expect, test, vi } from 'vitest'
import { col } from '#app/words/columns.ts'
import { Widths } from './widths.ts'

vi.mock('#app/kit/screen.ts', () => ({ letterWidthIn: () => 15 }))

test('a column keeps the width to which the user has dragged it, until he turns the phone or asks for the best width', () => {
  vi.stubGlobal('innerWidth', 390)
  const columns = [col('name', '名称', 'text', { width: '300' }), col('size', '尺寸', 'text')]
  const widths = new Widths({} as HTMLElement, columns)
  const [name, size] = widths.shown as [(typeof widths.shown)[0], (typeof widths.shown)[0]]
  // the sheet opens: the column settings were made on a wider screen
  widths.keepRoom()
  expect(name.width).toBeLessThan(180)
  const rows = [['纸盒', '长二十厘米，宽二十厘米，高十厘米']]
  widths.drag(name, 220)
  widths.drag(size, 90)
  widths.fit(rows)
  // the phone's keyboard has opened: the page is lower, but as wide as before
  widths.keepRoom()
  expect([name.width, size.width]).toEqual([220, 90])

  widths.fitOne(size, rows)
  expect(size.width).toBeGreaterThan(200)
  vi.stubGlobal('innerWidth', 360)
  widths.keepRoom()
  expect(name.width).toBeLessThan(180)
})
