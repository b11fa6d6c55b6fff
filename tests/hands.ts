/** Touches and typing as by real hands: flicks on lists and wheels, double taps, words that are left half composed. */
import { setTimeout as pause } from 'node:timers/promises'
import { expect } from 'vitest'
import type { CDPSession, Locator, Page } from 'playwright-core'

type Place = [x: number, y: number]

const sessions = new WeakMap<Page, Promise<CDPSession>>()

/** The connection by which the browser receives touches and words as from a real phone. */
const connectionTo = (page: Page) => {
  if (!sessions.has(page)) sessions.set(page, page.context().newCDPSession(page))
  return sessions.get(page)!
}

/** Touches the page without waiting for it, as fingers do. `arrived` waits until the page has received all touches. */
async function fingerOn(page: Page) {
  const connection = await connectionTo(page)
  const arrivals: Promise<unknown>[] = []
  type Kind = 'touchStart' | 'touchMove' | 'touchEnd'
  const touch = (type: Kind, touchPoints: { x: number; y: number }[], at = Date.now()) =>
    void arrivals.push(connection.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: at / 1000 }))
  return {
    down: ([x, y]: Place, at?: number) => touch('touchStart', [{ x, y }], at),
    move: ([x, y]: Place) => touch('touchMove', [{ x, y }]),
    up: (at?: number) => touch('touchEnd', [], at),
    arrived: () => Promise.all(arrivals),
  }
}

export async function placeOf(target: Locator): Promise<Place> {
  await target.tap({ trial: true })
  const { x, y, width, height } = (await target.boundingBox())!
  return [x + width / 2, y + height / 2]
}

/**
 * Taps a place at these times, in milliseconds from now, whatever lies there by then. The browser is told the planned
 * time of each tap, even if a busy machine sends the tap later.
 */
export async function tapAt(page: Page, place: Place, times = [0]) {
  const finger = await fingerOn(page)
  const began = Date.now()
  for (const time of times) {
    await pause(Math.max(0, began + time - Date.now()))
    finger.down(place, began + time)
    finger.up(began + time)
  }
  await finger.arrived()
}

/** A double tap, whose second tap hits what the first one has opened. */
export const tapTwice = async (target: Locator, apart = 200) => tapAt(target.page(), await placeOf(target), [0, apart])

/**
 * Drags a finger from one place to another. With a `time`, in milliseconds, the finger is lifted while it still moves:
 * the list or wheel then runs on.
 */
export async function drag(page: Page, from: Place, to: Place, time = 0) {
  const finger = await fingerOn(page)
  const steps = 8
  finger.down(from)
  for (let step = 1; step <= steps; step++) {
    if (time) await pause(time / steps)
    finger.move([from[0] + ((to[0] - from[0]) * step) / steps, from[1] + ((to[1] - from[1]) * step) / steps])
    if (!time) await finger.arrived()
  }
  finger.up()
  await finger.arrived()
}

/** Pulls the page down, and returns what `read` finds. For `expect.poll`, since a busy browser may ignore a pull. */
export const pullAndRead =
  <Read>(page: Page, read: () => Read) =>
  async () => {
    await drag(page, [200, 200], [200, 500])
    return read()
  }

/** Swipes a row aside and taps the button behind it. Tries again if the list reloads and covers the button. */
export async function swipeAndTap(page: Page, row: Locator, name: string) {
  let timeout = 1500
  const isTapped = async () => {
    // a busy phone gets more time at each attempt
    timeout *= 2
    await row.tap({ trial: true })
    const { x, y, width } = (await row.boundingBox())!
    await drag(page, [x + width - 20, y + 30], [x + 40, y + 30])
    const tapped = row.getByText(name).tap({ timeout })
    return tapped.then(
      () => true,
      () => false,
    )
  }
  await expect.poll(isTapped).toBe(true)
}

export async function openToolsByLongPress(page: Page, record: Locator) {
  await record.tap({ trial: true })
  const { x, y } = (await record.boundingBox())!
  await page.mouse.move(x + 300, y + 30)
  await page.mouse.down()
  await page.locator('.tool-drawer:visible').waitFor()
  await page.mouse.up()
}

/** Waits like a user who reads the new page before he taps. A quicker tap would count as part of a double tap. */
export const pauseToRead = () => pause(2500)

/** The value on which a wheel will stop, known as soon as the finger has let it go. */
export const valueAtStop = (wheel: Locator) =>
  wheel.locator('ul').evaluate((list: HTMLElement) => {
    const [, , y] = /\(([-\d.]+)(?:px)?, ([-\d.]+)px/.exec(list.style.transform)!.map(Number)
    const height = list.children[0]!.getBoundingClientRect().height
    const shownRows = 6
    return list.children[Math.round((shownRows - 1) / 2 - y! / height)]!.textContent
  })

/** Throws a wheel up, or down if `pixels` is negative. Returns the value on which the wheel will stop. */
export async function throwWheel(wheel: Locator, pixels: number) {
  const { x, y, width, height } = (await wheel.boundingBox())!
  const [across, middle] = [x + width / 2, y + height / 2]
  await drag(wheel.page(), [across, middle + pixels / 2], [across, middle - pixels / 2], 80)
  return valueAtStop(wheel)
}

export async function pinch(page: Page, [x, y]: Place, scaleFactor: number) {
  const connection = await connectionTo(page)
  await connection.send('Input.synthesizePinchGesture', { x, y, scaleFactor, gestureSourceType: 'touch' })
}

/** Types as a Chinese keyboard does: letters, then the chosen `word`. Without a `word` the letters stay unfinished. */
export async function compose(page: Page, letters: string, word = '') {
  const connection = await connectionTo(page)
  for (let length = 1; length <= letters.length; length++)
    await connection.send('Input.imeSetComposition', {
      text: letters.slice(0, length),
      selectionStart: length,
      selectionEnd: length,
    })
  if (word) await connection.send('Input.insertText', { text: word })
}

/** Makes the phone `processor` times slower, and each of its requests `delay` milliseconds later. */
export async function slowDown(page: Page, { processor = 4, delay = 400 } = {}) {
  const connection = await connectionTo(page)
  await connection.send('Emulation.setCPUThrottlingRate', { rate: processor })
  await connection.send('Network.enable')
  const unlimited = { downloadThroughput: -1, uploadThroughput: -1 }
  await connection.send('Network.emulateNetworkConditions', { offline: false, latency: delay, ...unlimited })
}
