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
const choosing = { config: { rightIcon: 'checkbox', img3: 'list.png' } }
const owed = [
  { check: '1', dueAmount: 0.1 },
  { check: '1', dueAmount: '12.21' },
  { check: '0', dueAmount: 7 },
]
const rights = [{ permission: { look: true } }, { permission: { look: false } }]

test.each([
  ['no button while nothing is chosen', buttonAt('groupBook', [{ check: '0' }], choosing), undefined],
  [
    'the tools for ticked rows',
    buttonAt('groupBook', owed, { ...choosing, tool: tools('selectDelete') }),
    ['操作', 'list.png', '2条 12.31元'],
  ],
  [
    'the main tool of the page',
    buttonAt('finance/inMoney', owed, { ...choosing, tool: confirmTool() }),
    ['确定', 'save', '2条 12.31元'],
  ],
  [
    'the goods for which the user has entered a quantity',
    buttonAt('production/product', [{ selectQuantity: 3 }, { selectQuantity: 2 }, {}]),
    ['确定', 'affirm.png', '2种 共5'],
  ],
  [
    'the rights of a position',
    buttonAt('personnel/position', rights, { opid: 'ListArrId' }),
    ['确定', 'affirm.png', '1项'],
  ],
  [
    'the rights of a position, also when the user has taken all away',
    buttonAt('personnel/position', [], { opid: 'ListArrId' }),
    ['确定', 'affirm.png', '0项'],
  ],
])('the foot offers %s', (_, next, offered) => expect(next && [next.name, next.command, next.note]).toEqual(offered))
