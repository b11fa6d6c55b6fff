/** A form opens another page, where the user picks or enters something. The form gets his answer by an event. */
import { watch } from 'vue'
import type { Life } from '#app/kit/life.ts'
import { depth, pageStack } from '#app/kit/stack.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'

export interface WaitingForm {
  $life: Life
  $page: PageHandle
}

/** The forms that wait for an answer, in the order in which they began to wait. The last one gets the answer. */
const waitingForms: symbol[] = []

/** If a page has one of these options in its address, an earlier page gets what the user picks or enters there. */
const ANSWER_OPTIONS = ['sign', 'tempId', 'libertyId', 'ListArrId']

/** Whether the form that opened this page is gone. After a phone has ended the app, only the last page opens again. */
export const hasLostItsForm = (options: Record<string, string>) =>
  ANSWER_OPTIONS.some((option) => option in options) && !waitingForms.length && pageStack().length === 1 && depth() > 0

/** Returns what the page hands back, or undefined if the user comes back without an answer. */
export function answerFromPage<Answer = any>(
  { $life, $page }: WaitingForm,
  event: string,
  open: () => unknown,
): Promise<Answer | undefined> {
  return new Promise((resolve) => {
    const thisForm = Symbol(event)
    waitingForms.push(thisForm)
    const stopWaiting = () =>
      void (waitingForms.includes(thisForm) && waitingForms.splice(waitingForms.indexOf(thisForm), 1))
    const finish = (answer?: Answer) => {
      stopWaiting()
      stopHearing()
      stopWatching()
      resolve(answer)
    }
    const stopHearing = $life.on(event, (answer) => {
      if (waitingForms.at(-1) === thisForm) finish(answer)
    })
    const stopWatching = watch($page.isFront, (isFront) => isFront && finish())
    $life.onEnd(stopWaiting)
    $life.onEnd(stopWatching)
    // a page that does not open, for example without a network, gives no answer
    void Promise.resolve(open()).then((isOpen) => isOpen === false && finish())
  })
}
