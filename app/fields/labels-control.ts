/**
 * `v-labels-control="isWrong"` belongs on a field's title. Screen readers then read the title with the control, and say
 * if the value is wrong.
 */
import type { Directive } from 'vue'

const titles = new WeakSet<Element>()
let count = 0

export const labelsControl: Directive<HTMLElement, boolean | undefined> = {
  created(title) {
    titles.add(title)
    title.id = `title-${++count}`
  },
  mounted: (title, { value }) => nameControls(title, value),
  updated: (title, { value }) => nameControls(title, value),
}

const textBoxes = 'input, textarea'
const groups = '[role=radiogroup], .van-checkbox-group'
const ticks = '[role=switch], .field-tick'
/** Buttons with the chosen value: screen readers read the title, and then the value. */
const choices = '.pick-line, .field-count, .color-swatch'

function nameControls(title: HTMLElement, isRefused = false) {
  const within = (which: string) =>
    [...title.parentElement!.querySelectorAll<HTMLElement>(which)].filter((control) => titleOf(control) === title)
  const nameBy = (control: Element, ...names: string[]) => control.setAttribute('aria-labelledby', names.join(' '))

  for (const textBox of within(textBoxes)) {
    nameBy(textBox, title.id)
    // a user who moves by keys skips locked fields, where he would not see the focus
    textBox.tabIndex = (textBox as HTMLInputElement).readOnly ? -1 : 0
    const refusal = textBox.closest('.van-field')?.querySelector('.van-field__error-message')
    textBox.setAttribute('aria-invalid', String(isRefused || Boolean(refusal)))
    if (refusal) refusal.id = `${title.id}-refusal`
    textBox.setAttribute('aria-describedby', refusal?.id ?? '')
  }
  for (const group of within(groups)) {
    if (!group.getAttribute('role')) group.setAttribute('role', 'group')
    nameBy(group, title.id)
  }
  for (const tick of within(ticks)) nameBy(tick, title.id)
  for (const [place, choice] of within(choices).entries()) {
    choice.id = `${title.id}-${place}`
    nameBy(choice, title.id, choice.id)
  }
}

/** `v-called="name"`: screen readers call a field by this name if it has no title on the screen. */
export const called: Directive<HTMLElement, string> = (field, { value }) =>
  field.querySelector(textBoxes)?.setAttribute('aria-label', value)

/** The nearest title, since fields can contain other fields with titles. */
function titleOf(control: Element): Element | undefined {
  for (let at = control.parentElement; at; at = at.parentElement) {
    const title = [...at.children].find((child) => titles.has(child))
    if (title) return title
  }
  return undefined
}
