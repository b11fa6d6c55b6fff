/** Pages may hold what somebody has typed and nobody has saved: before they close, whichever way, he is asked. */
import { modal } from './dialogs.ts'
import { pagesOver } from './stack.ts'

/** Whether any of the pages over a depth holds such work. */
export const holdWork = (to: number) => pagesOver(to).some((page) => page.run?.('holdsWork') === true)

const ask = () =>
  modal({ content: '有内容还没有保存，离开后会丢失。确定离开吗？', confirmText: '离开', cancelText: '继续编辑' })

/** Whether the pages over a depth may close. Those that hold work hear that it is given up. */
export async function mayClose(to: number) {
  if (!holdWork(to)) return true
  if (!(await ask())) return false
  for (const page of pagesOver(to)) page.run?.('dropsWork')
  return true
}

/** The browser asks in its own words. */
export function warn(event: BeforeUnloadEvent) {
  if (holdWork(-1)) event.preventDefault()
}
