import { nobody, policy, type Rule } from './rules/policy.ts'

const isSender: Rule = (me) => ({ sendUsid: me.uid })
const isReceiver: Rule = (me) => ({ receiptUsid: me.uid })

export default policy({
  read: isReceiver,
  add: isSender,
  edit: isReceiver,
  editable: ['receipTime'], // the receiver marks a message as received, and changes nothing else
  remove: nobody,
})
