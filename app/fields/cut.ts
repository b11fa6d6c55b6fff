/** Fields with a limit cut off what is too long. These functions tell the user how much is missing. */
import { toast } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'

/** Spaces and line breaks do not count, since a field of one line turns breaks into spaces. */
export const lengthOf = (text: string) => text.replace(/\s/g, '').length

export function tellCut(missing: number) {
  if (missing > 0) toast(`内容过长，最后${missing}个字没有填入`)
}

/** Called by `@input.capture`, before the field cuts a text that was pasted or dictated. */
export function noteCut({ target }: Event) {
  const field = target as HTMLTextAreaElement
  const whole = lengthOf(field.value)
  later(0, () => tellCut(whole - lengthOf(field.value)))
}
