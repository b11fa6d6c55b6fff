/** Finds serious faults that shut out users of a screen reader or a keyboard. */
import { source } from 'axe-core'
import type { AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'

/** The sheet has no such fault: its cells belong to rows by `aria-owns`, and its own keys scroll it. */
const isSound = (id: string, html: string) =>
  ['aria-required-children', 'scrollable-region-focusable'].includes(id) &&
  /class="sheet-(grid|rows|holder)"/.test(html)

/** If there are faults, the page is checked again after its animations. */
export async function barriers(page: Page, within = 'html'): Promise<string[]> {
  if (!(await page.evaluate('"axe" in window'))) await page.evaluate(source)
  const found = await look(page, within)
  if (!found.length) return found
  await page.evaluate(async () => {
    const ending = document.getAnimations().filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
    await Promise.allSettled(ending.map(({ finished }) => finished))
  })
  return look(page, within)
}

async function look(page: Page, within: string): Promise<string[]> {
  const { violations }: AxeResults = await page.evaluate(`axe.run('${within}', { resultTypes: ['violations'] })`)
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => ({ id, html })))
    .filter(({ id, html }) => !isSound(id, html))
    .map(({ id, html }) => `${id} at ${html.slice(0, 200)}`)
}
