import { expect, test, vi } from 'vitest'
import { emit } from '#app/kit/bus.ts'
import { recordPicture, replaceLostPictures } from './picture.ts'

vi.mock('virtual:icons', () => ({ default: {} }))
vi.mock('#app/kit/cloud.ts', () => ({ noteServerLost: () => {} }))

class Picture {
  isConnected = true
  constructor(public src: string) {}
}

test('a lost picture comes with the network, but not to a record that has none by then', () => {
  let fail = (_: object) => {}
  vi.stubGlobal('HTMLImageElement', Picture)
  vi.stubGlobal('addEventListener', (_: string, heard: typeof fail) => (fail = heard))
  replaceLostPictures()
  const [kept, emptied] = [new Picture('https://office.example/a.jpg'), new Picture('https://office.example/b.jpg')]
  for (const target of [kept, emptied]) fail({ target })
  expect(kept.src).toContain(recordPicture(''))
  emptied.src = recordPicture('')
  emit('inReach')
  expect([kept.src, emptied.src]).toEqual(['https://office.example/a.jpg', recordPicture('')])
})
