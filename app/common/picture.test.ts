/*
 * Calls the error listener by hand: the stubbed `addEventListener` hands it over, and the stubbed
 * image class passes its `instanceof` check.
 */
import { expect, test, vi } from 'vitest'
import { emit } from '#app/kit/bus.ts'
import { recordPicture, replaceLostPictures } from './picture.ts'

vi.mock('virtual:icons', () => ({ default: {} }))
vi.mock('#app/kit/cloud.ts', () => ({ noteServerLost: () => {} }))

class Picture {
  isConnected = true
  constructor(public src: string) {}
}

test('a picture that could not load appears once the server is back, unless its record has no picture any more', () => {
  let fail = (_: object) => {}
  vi.stubGlobal('HTMLImageElement', Picture)
  vi.stubGlobal('addEventListener', (_: string, listener: typeof fail) => (fail = listener))
  replaceLostPictures()
  const [kept, emptied] = [new Picture('https://office.example/a.jpg'), new Picture('https://office.example/b.jpg')]
  for (const target of [kept, emptied]) fail({ target })
  expect(kept.src).toContain(recordPicture(''))
  // This address has no `#lost` at its end, so the returning server leaves it alone, although the
  // old address is still remembered for this picture.
  emptied.src = recordPicture('')
  emit('serverIsBack')
  expect([kept.src, emptied.src]).toEqual(['https://office.example/a.jpg', recordPicture('')])
})
