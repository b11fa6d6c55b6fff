/*
 * Checks that a list stays ready for ticking when the rights load again. The page's methods run on
 * a plain object around a test list.
 */
import { expect, test } from 'vitest'
import contacts from '#app/pages/tabbar/tabbar-5/group/groupBook/data.ts'
import { isTicking } from '#app/components/cards/choosing.ts'
import { showTools } from '#app/components/list-master/list.ts'
import { tickNone } from '#app/components/list-master/selection.ts'
import { testList } from '#app/components/list-master/testing.ts'
import { selected1 } from '#app/components/list-master/touch.ts'
import ListPage from './ListPage.vue'

test('a user clears all his ticks, and then his rights load again: he can still tick rows and delete those rows', async () => {
  const list = testList(contacts, { opid: 'id' })
  list.tbData = [{ _id: 'a' }]
  const { fa } = list
  const page = {
    ...(ListPage as any).methods,
    fa,
    // Binds the real `selected1` to the test list, so that the page's call acts on its rows.
    master: () => ({ ...list, selected1: (_index: number, _kind: string, row: object) => selected1(list, row) }),
    async setTools() {
      fa.config.rightIcon = 'search'
      showTools(list, { selectDelete: false })
    },
  }
  selected1(list, list.tbData[0]!)
  // Leaves the list in ticking mode with no row ticked.
  tickNone(list)
  await page.setRights()
  // `setTools` had switched the deletion tool off; it must be on again, and the row still
  // unticked.
  expect([isTicking(fa), fa.tool.selectDelete.check, list.tbData[0]!.check]).toEqual([true, true, '0'])
})
