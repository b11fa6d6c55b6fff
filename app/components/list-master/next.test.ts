/*
 * Checks which button a list offers for its rows and page settings. `buttonAt` builds a list from
 * a page's own table, puts the rows in it and passes it to `nextOf`; each case then compares name,
 * command and note. The buttons are made while the table of cases is built, so an error in
 * `buttonAt` stops the whole file, not one case.
 */
import { expect, test } from 'vitest'
import { tableAt } from '#app/tables.ts'
import { confirmTool } from '#app/common/page/rights.ts'
import { tools } from '#app/words/tools.ts'
import type { Doc } from '#model/request.ts'
import { nextOf } from './next.ts'
import { testList } from './testing.ts'

const buttonAt = (directory: string, tbData: Doc[], data: Doc = {}) => {
  const list = testList(tableAt(`pages/tabbar/tabbar-5/group/${directory}`)!, data)
  return nextOf(Object.assign(list, { tbData }))
}
const ticking = { config: { rightIcon: 'checkbox', img3: 'list.png' } }
/**
 * The first two rows are ticked, so the note counts 2 and adds 0.1 and '12.21', a number and a
 * text, to 12.31. The 7 of the unticked row must stay out.
 */
const owed = [
  { check: '1', dueAmount: 0.1 },
  { check: '1', dueAmount: '12.21' },
  { check: '0', dueAmount: 7 },
]
const rightsOfPosition = { opid: 'ListArrId' }
/**
 * Only one of the two may be looked at, so the note says 1.
 */
const rights = [{ permission: { look: true } }, { permission: { look: false } }]

test.each([
  ['no button while nothing is chosen', buttonAt('groupBook', [{ check: '0' }], ticking), undefined],
  [
    'the list of tools, on a page that has no tool for saving',
    buttonAt('groupBook', owed, { ...ticking, tool: tools('selectDelete') }),
    ['操作', 'list.png', '2条 12.31元'],
  ],
  [
    'the tool by which the page settles ticked deliveries',
    buttonAt('finance/inMoney', owed, { ...ticking, tool: confirmTool() }),
    ['确定', 'save', '2条 12.31元'],
  ],
  [
    'the list of tools while the rights of the user are still loading',
    buttonAt('finance/inMoney', owed, { ...ticking, tool: confirmTool(), waitsForRights: true }),
    ['操作', 'list.png', '2条 12.31元'],
  ],
  [
    'a button that confirms the goods for which the user has entered a quantity',
    buttonAt('production/product', [{ selectQuantity: 3 }, { selectQuantity: 2 }, {}]),
    ['确定', 'affirm.png', '2种 共5'],
  ],
  [
    'a button that confirms the rights of a position',
    buttonAt('personnel/position', rights, rightsOfPosition),
    ['确定', 'affirm.png', '1项'],
  ],
  [
    'a button that confirms the rights of a position, even if the user has taken away all of them',
    buttonAt('personnel/position', [], rightsOfPosition),
    ['确定', 'affirm.png', '0项'],
  ],
])('the foot of a list offers %s', (_, next, offered) =>
  expect(next && [next.name, next.command, next.note]).toEqual(offered),
)
