import { expect, test } from 'vitest'
import { colors } from './colors.ts'

test('the chart begins with the card that a picker starts from', () => {
  expect(colors[0]).toMatchObject({
    colorCode: '#F3ED86',
    pantoneC: '100C',
    labValue: '93,-8,50',
    rgbValue: '243,237,134',
    cmykValue: '0,0,51,0',
    cnName: '浅黄色',
  })
})

test('every card is complete, fits the 70 rows of a picker, and is found by its colour and its number', () => {
  expect(colors).toHaveLength(490)
  expect(new Set(colors.map((card) => card.colorCode)).size).toBe(490)
  expect(new Set(colors.map((card) => card.pantoneC)).size).toBe(490)
  for (const card of colors) {
    expect(card.colorCode).toMatch(/^#[0-9A-F]{6}$/)
    expect(card.pantoneC).toMatch(/^\d+C$/)
    expect(card.labValue).toMatch(/^\d+,-?\d+,-?\d+$/)
    expect(card.cmykValue).toMatch(/^\d+,\d+,\d+,\d+$/)
    expect(card.cnName).toMatch(/色$/)
  }
})
