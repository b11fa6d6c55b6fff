import { Refusal } from '#cloud/store/index.ts'
import { mayPrint, printOrderIn } from './rules/orders.ts'
import { limitedRecordSize } from './rules/own.ts'
import { nobody, policy, type Rule } from './rules/policy.ts'

/** Chat messages are sent by the function `sendChat`. An ordinary write adds print orders only. */
const addsOwnPrintOrder: Rule = (me, { record }) => record?.order === 'print' && { sendUsid: me.uid }
const isReceiver: Rule = (me) => ({ receiptUsid: me.uid })

export default policy({
  read: isReceiver,
  add: addsOwnPrintOrder,
  edit: isReceiver,
  editable: ['receipTime'], // the receiver marks a message as received, and changes nothing else
  async check(me, ask) {
    limitedRecordSize.check(me, ask)
    const { db, record } = ask
    if (record.order === 'print' && !(await mayPrint(db, me, printOrderIn(record)))) throw new Refusal('权限不足')
  },
  remove: nobody,
})
