/** Fields with a limit cut what is too long. The user is told how many characters are missing. */
import { toast } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'

/** Blanks and line breaks do not count: a field of one line turns breaks into blanks, and nothing is lost. */
export const lengthOf = (text: string) => text.replace(/\s/g, '').length

export function tellCut(missing: number) {
  if (missing > 0) toast(`内容过长，最后${missing}个字没有填入`)
}

/** For `@input.capture`, which comes before the field cuts what the user has pasted or dictated. */
export function noteCut({ target }: Event) {
  const field = target as HTMLTextAreaElement
  const whole = lengthOf(field.value)
  later(0, () => tellCut(whole - lengthOf(field.value)))
}
