/** Before a page closes, its user is asked about what he has typed there and not saved. */
import { stopWaiting, modal } from './dialogs.ts'
import { pagesOver } from './stack.ts'

const heldOver = (to: number) => pagesOver(to).map((page) => page.run?.('hasUnsaved'))

/** Whether a page above this depth has unsaved work. With -1 these are all pages but the tab page. */
export const hasUnsavedAbove = (to: number) => heldOver(to).some(Boolean)

const ask = (held: unknown) => {
  const what = typeof held === 'string' ? held : '有内容还没有保存，离开后会丢失。'
  return modal({ content: `${what}确定离开吗？`, confirmText: '离开', cancelText: '继续编辑' })
}

/** Whether the pages above this depth may close. The user is asked about unsaved work, which is then dropped. */
export async function mayClose(to: number): Promise<boolean> {
  await Promise.all(pagesOver(to).map((page) => page.run?.('finishesSave')))
  const held = heldOver(to).find(Boolean)
  if (held && !(await ask(held))) return false
  // the user leaves, and need not wait for what the page is doing
  if (held) stopWaiting()
  // a save may have ended while the user was asked: then the question was another one, and he is asked anew
  if (heldOver(to).find(Boolean) !== held) return mayClose(to)
  if (held) for (const page of pagesOver(to)) page.run?.('dropsUnsaved')
  return true
}

/** The user closes or reloads the whole app: the browser asks him, in its own words. */
export function warnBeforeUnload(event: BeforeUnloadEvent) {
  if (hasUnsavedAbove(-1)) event.preventDefault()
}
