/*
 * Guards the colour chart as data: its first card, its size, and the form of the texts in each
 * card.
 */
import { expect, test } from 'vitest'
import { colors } from './colors.ts'

test('a field without a colour shows the first card of the chart', () => {
  expect(colors[0]).toMatchObject({
    colorCode: '#F3ED86',
    pantoneC: '100C',
    labValue: '93,-8,50',
    rgbValue: '243,237,134',
    cmykValue: '0,0,51,0',
    cnName: '浅黄色',
  })
})

test('the chart has 70 full rows of seven complete cards, and no two with the same colour or number', () => {
  // 70 rows of seven make 490. A repeated colour or number would shrink its set below that.
  expect(colors).toHaveLength(490)
  expect(new Set(colors.map((card) => card.colorCode)).size).toBe(490)
  expect(new Set(colors.map((card) => card.pantoneC)).size).toBe(490)
  for (const card of colors) {
    expect(card.colorCode).toMatch(/^#[0-9A-F]{6}$/)
    expect(card.pantoneC).toMatch(/^\d+C$/)
    // The last two numbers may be negative, as in 93,-8,50; the first may not.
    expect(card.labValue).toMatch(/^\d+,-?\d+,-?\d+$/)
    expect(card.cmykValue).toMatch(/^\d+,\d+,\d+,\d+$/)
    expect(card.cnName).toMatch(/色$/)
  }
})
