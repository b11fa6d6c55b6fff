/**
 * Pages that are opened to be asked something answer with an app-wide event. While one form waits, another may wait
 * behind it: only the one that asked last is meant.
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

/** Options of pages that are opened to answer. */
const ANSWERS = ['sign', 'tempId', 'libertyId', 'ListArrId']

/** The phone has ended the app meanwhile: the page that has asked lies below, and does not wait any more. */
export const isAskerGone = (options: Record<string, string>) =>
  ANSWERS.some((option) => option in options) && !asked.length && pageStack().length === 1 && depth() > 0

/** Opens a page and resolves what it hands back; undefined when the user comes back without an answer. */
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
