/** Finds serious faults that shut out users of a screen reader or a keyboard. */
import { source } from 'axe-core'
import type { AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'

/**
 * axe wrongly reports two faults on spreadsheet pages. It overlooks that `aria-owns` ties the cells to their rows, and
 * that users can scroll the sheet with the arrow keys.
 */
const isFalseAlarm = (id: string, html: string) =>
  ['aria-required-children', 'scrollable-region-focusable'].includes(id) &&
  /class="sheet-(grid|rows|holder)"/.test(html)

/** Faults are looked for again after the page's animations: a text that fades in has too little contrast at first. */
export async function barriers(page: Page, within = 'html'): Promise<string[]> {
  if (!(await page.evaluate('"axe" in window'))) await page.evaluate(source)
  const found = await runAxe(page, within)
  if (!found.length) return found
  await page.evaluate(async () => {
    const ending = document.getAnimations().filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
    await Promise.allSettled(ending.map(({ finished }) => finished))
  })
  return runAxe(page, within)
}

async function runAxe(page: Page, within: string): Promise<string[]> {
  const { violations }: AxeResults = await page.evaluate(`axe.run('${within}', { resultTypes: ['violations'] })`)
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => ({ id, html })))
    .filter(({ id, html }) => !isFalseAlarm(id, html))
    .map(({ id, html }) => `${id} at ${html.slice(0, 200)}`)
}
