/*
 * Checks the functions behind the controls without mounting any of them: the conversions of the
 * date picker, the texts of places, the editing of lists and the reading of typed texts. The time
 * zone and the clock are shared by all tests here, so they are put back after each one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { chinaTime, turnClock } from '#model/clock.ts'
import { regions } from '#model/regions.ts'
import { col, digits, numberInText, phone } from '#app/words/columns.ts'
import { withOneMore, withoutLast } from './array/elements.ts'
import { kindOf } from './calendar/kinds.ts'
import { timeFrom, timeIn, wheelsOf } from './calendar/wheels.ts'
import { codesOf, shownPlace } from './city/place.ts'
import { valueOf } from './readings.ts'

afterEach(() => {
  vi.unstubAllEnvs()
  turnClock()
})

test.each(['Asia/Shanghai', 'America/Los_Angeles', 'Pacific/Auckland'])(
  'a time that the user picks is a time in China, also on a phone set to %s',
  (phone) => {
    // Half past midnight on 5 July in China is still 4 July in Los Angeles, so a conversion by the
    // phone's own zone would give another day.
    vi.stubEnv('TZ', phone)
    const time = chinaTime(2024, 7, 5, 0, 30)
    const wheels = { date: ['2024', '07', '05'], time: ['00', '30'] }
    expect(wheelsOf(time)).toEqual(wheels)
    // The way back is exact only because this time has no seconds, which the wheels do not hold.
    expect(timeFrom(wheels)).toBe(time)
    expect(kindOf('calendar').toStored(time)).toBe(time)
    expect(kindOf('datetime').toStored(time)).toBe('2024-07-05 00:30:00')
    // With `timed` false, the hour and minute of the wheels are ignored.
    expect(kindOf('date').toStored(timeFrom(wheels, false))).toBe('2024-07-05')
  },
)

test('the picker of an empty date opens at the present time; 0 and a text that is no date give no time', () => {
  turnClock(chinaTime(2030, 1, 2, 3, 4))
  // `timeIn` returns undefined for the empty text, so the default parameter of `wheelsOf` takes
  // the time set above.
  expect(wheelsOf(timeIn(''))).toEqual({ date: ['2030', '01', '02'], time: ['03', '04'] })
  // The number 0 is refused because it is falsy, but the text "0" is truthy and depends on
  // `timeOf`.
  expect([0, '0', 'soon', null].map(timeIn)).toEqual([undefined, undefined, undefined, undefined])
  // Times before 1970 are negative, and must not count as missing.
  expect(timeIn('1965-03-01')).toBeLessThan(0)
})

test.each([
  ['北京市北京市东城区', '北京市东城区', ['110000', '110100', '110101']],
  ['北京市东城区', '北京市东城区', ['110000', '110100', '110101']],
  ['福建省泉州市', '福建省泉州市', ['350000', '350500']],
  ['重庆市县城口县', '重庆市城口县', ['500000', '500200', '500229']],
  ['海南省省直辖县文昌市', '海南省文昌市', ['460000', '469000', '469005']],
  ['somewhere', 'somewhere', []],
  [0, '', []],
])('the stored place %j is shown as %j, and the picker opens at %j', (stored, shown, codes) => {
  expect(shownPlace(stored)).toBe(shown)
  // `codesOf` gets the stored text, since it drops the filler itself.
  expect(codesOf(String(stored), regions)).toEqual(codes)
})

test('the user adds numbered texts or empty records to a list, and cannot remove the only one left', () => {
  expect(withOneMore(withOneMore([]))).toEqual(['1.', '2.'])
  expect(withOneMore([], [{ name: 'payName' }, { name: 'account' }])).toEqual([{ payName: '', account: '' }])
  expect(withoutLast(['1.', '2.'])).toEqual(['1.'])
  expect(withoutLast(['1.'])).toEqual(['1.'])
})

// The settings are spread over a plain text column; the last row has none, so its text stays as
// typed.
test.each([
  [numberInText, '1,200元', '1200'],
  [digits, '１５', '15'],
  [phone, '+86 130 0000 0002', '13000000002'],
  [{}, '1,200元', '1,200元'],
])('a text field with %j stores the typed text %j as %j', (settings, text, value) =>
  expect(valueOf(text, { ...col('x', 'x', 'text'), ...settings })).toBe(value),
)
