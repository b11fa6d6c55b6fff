import { expect, test } from 'vitest'
import manifest from '#app/manifest.ts'
import { readSettings } from './settings.ts'

test.each([
  ['https://office.example/', 'example.firm.office', true],
  ['http://office.example', 'example.firm.office', false],
  ['office.example', 'example.firm.office', false],
  ['https://office.example"><script>', 'example.firm.office', false],
  ['https://office.example', manifest.appid, false],
  ['https://office.example', 'office', false],
  // one of the two systems would refuse it
  ['https://office.example', 'example.my-firm.office', false],
  ['https://office.example', 'example.my_firm.office', false],
])('%s for %s is fit to be packed: %s', (SERVER, APP_ID, isFit) => {
  const read = () => readSettings({ SERVER, APP_ID })
  if (isFit) expect(read()).toEqual({ server: 'https://office.example', id: APP_ID })
  else expect(read).toThrow()
})
