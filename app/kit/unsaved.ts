/** Before a page closes, the user is asked whether he wants to lose what he has not saved. */
import { stopWaiting, modal } from './dialogs.ts'
import { pagesAbove } from './stack.ts'

const unsavedAbove = (to: number) => pagesAbove(to).map((page) => page.run?.('hasUnsaved'))

export const hasUnsavedAbove = (to: number) => unsavedAbove(to).some(Boolean)

const ask = (unsaved: unknown) => {
  const what = typeof unsaved === 'string' ? unsaved : '有内容还没有保存，离开后会丢失。'
  return modal({ content: `${what}确定离开吗？`, confirmText: '离开', cancelText: '继续编辑' })
}

/** True if nothing is unsaved on the pages above this depth, or if the user agrees to lose it. */
export async function mayClose(to: number): Promise<boolean> {
  // a save whose answer got lost may have been stored
  await Promise.all(pagesAbove(to).map((page) => page.run?.('checkLastSave')))
  const unsaved = unsavedAbove(to).find(Boolean)
  if (unsaved && !(await ask(unsaved))) return false
  // the user leaves, and no longer waits for what the page is doing
  if (unsaved) stopWaiting()
  // a save may have ended while the user was asked: if that changes the question, he is asked again
  if (unsavedAbove(to).find(Boolean) !== unsaved) return mayClose(to)
  if (unsaved) for (const page of pagesAbove(to)) page.run?.('dropUnsaved')
  return true
}

/** For a user who closes or reloads the whole app: the browser asks him in its own words. */
export function warnBeforeUnload(event: BeforeUnloadEvent) {
  // browsers from before 2023 do not ask after `preventDefault()`
  if (hasUnsavedAbove(-1)) event.returnValue = true
}
