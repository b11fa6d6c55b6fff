/**
 * A form opens a page for the user to pick or fill in something, and the page answers with an app-wide event. Several
 * forms may wait, one behind the other: the answer is for the last one.
 */
import { watch } from 'vue'
import type { Life } from '#app/kit/life.ts'
import { depth, pageStack } from '#app/kit/stack.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'

export interface Asking {
  $life: Life
  $page: PageHandle
}

const asked: symbol[] = []

/** Pages with one of these options were opened to answer. */
const ANSWERS = ['sign', 'tempId', 'libertyId', 'ListArrId']

/** The phone has ended the app while the user was on such a page: the form that opened it no longer waits. */
export const isAskerGone = (options: Record<string, string>) =>
  ANSWERS.some((option) => option in options) && !asked.length && pageStack().length === 1 && depth() > 0

/** Opens a page and resolves its answer, or nothing if the user comes back without one. */
export function answerFromPage<Answer = any>(
  { $life, $page }: Asking,
  event: string,
  open: () => unknown,
): Promise<Answer | undefined> {
  return new Promise((resolve) => {
    const question = Symbol(event)
    asked.push(question)
    const forget = () => void (asked.includes(question) && asked.splice(asked.indexOf(question), 1))
    const finish = (answer?: Answer) => {
      forget()
      stopHearing()
      stopWatching()
      resolve(answer)
    }
    const stopHearing = $life.on(event, (answer) => {
      if (asked.at(-1) === question) finish(answer)
    })
    const stopWatching = watch($page.isFront, (isFront) => isFront && finish())
    $life.onEnd(forget)
    $life.onEnd(stopWatching)
    open()
  })
}
