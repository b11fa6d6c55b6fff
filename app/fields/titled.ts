/** `v-titled` on a field's title lets screen readers name the control by it. `true`: they also say that it is wrong. */
import type { Directive } from 'vue'

const titles = new WeakSet<Element>()
let count = 0

export const titled: Directive<HTMLElement, boolean | undefined> = {
  created(title) {
    titles.add(title)
    title.id = `title-${++count}`
  },
  mounted: (title, { value }) => tie(title, value),
  updated: (title, { value }) => tie(title, value),
}

const texts = 'input, textarea'
const groups = '[role=radiogroup], .van-checkbox-group'
const ticks = '[role=switch], .field-tick'
/** Buttons that show what is chosen: screen readers read the title, and then the choice. */
const choices = '.pick-line, .field-count, .color-swatch'

function tie(title: HTMLElement, isRefused = false) {
  const within = (which: string) =>
    [...title.parentElement!.querySelectorAll<HTMLElement>(which)].filter((control) => titleOf(control) === title)
  const call = (control: Element, ...names: string[]) => control.setAttribute('aria-labelledby', names.join(' '))

  for (const text of within(texts)) {
    call(text, title.id)
    // a locked field would lose the focus, and a user who moves by keys would not see where he is
    text.tabIndex = (text as HTMLInputElement).readOnly ? -1 : 0
    const refusal = text.closest('.van-field')?.querySelector('.van-field__error-message')
    text.setAttribute('aria-invalid', String(isRefused || Boolean(refusal)))
    if (refusal) refusal.id = `${title.id}-refusal`
    text.setAttribute('aria-describedby', refusal?.id ?? '')
  }
  for (const group of within(groups)) {
    if (!group.getAttribute('role')) group.setAttribute('role', 'group')
    call(group, title.id)
  }
  for (const tick of within(ticks)) call(tick, title.id)
  for (const [place, choice] of within(choices).entries()) {
    choice.id = `${title.id}-${place}`
    call(choice, title.id, choice.id)
  }
}

/** `v-called="name"` gives a field that has no title on the screen a name for screen readers. */
export const called: Directive<HTMLElement, string> = (field, { value }) =>
  field.querySelector(texts)?.setAttribute('aria-label', value)

/** The nearest title around a control: a field may contain others, with titles of their own. */
function titleOf(control: Element): Element | undefined {
  for (let at = control.parentElement; at; at = at.parentElement) {
    const title = [...at.children].find((child) => titles.has(child))
    if (title) return title
  }
  return undefined
}
