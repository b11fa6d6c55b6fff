/** Fields that take so many characters and no more cut the rest: their user hears how much is missing. */
import { toast } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'

/** Fields of one line join what is pasted. */
export const lengthOf = (text: string) => text.replace(/\s/g, '').length

export function tellCut(missing: number) {
  if (missing > 0) toast(`内容过长，最后${missing}个字没有填入`)
}

/** For `@input.capture`: the field itself cuts a moment later, also what was dictated. */
export function noteCut({ target }: Event) {
  const field = target as HTMLTextAreaElement
  const whole = lengthOf(field.value)
  later(0, () => tellCut(whole - lengthOf(field.value)))
}
