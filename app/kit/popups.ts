/**
 * What lies over the page takes the focus, keeps it, and gives it back. The ready-made controls draw it all alike, and
 * leave this to whoever shows them.
 */

/** What is just fading away lies over nothing. */
const shown = '.van-popup:not(.van-toast):not([class*="-leave-active"])'

export const isDrawn = (element: Element) => element.getClientRects().length > 0

/**
 * Going back closes what lies over the page (`close-on-popstate`), and not the page with all that was typed into it.
 */
export const hasPopup = () => frontPopup() !== undefined

export const frontPopup = () =>
  [...document.querySelectorAll<HTMLElement>(shown)]
    .filter(isDrawn)
    .sort((a, b) => Number(a.style.zIndex) - Number(b.style.zIndex))
    .at(-1)

export const isInWheel = (element: Element) => element.matches('.van-picker-column__item')

/** A wheel turns by its own rules, and must not be scrolled. */
export const focusOn = (element: HTMLElement) => element.focus({ preventScroll: isInWheel(element) })

const canStop = (element: HTMLElement) =>
  element.tabIndex >= 0 &&
  !element.matches(':disabled') &&
  isDrawn(element) &&
  getComputedStyle(element).visibility === 'visible' &&
  // of a wheel only what it shows
  (!isInWheel(element) || element.matches('.van-picker-column__item--selected'))

/** From the last place the way leads on to the first. */
export function moveFocus(popup: HTMLElement, step: 1 | -1) {
  const places = [...popup.querySelectorAll<HTMLElement>('a[href], button, input, textarea, [tabindex]')].filter(
    canStop,
  )
  const at = places.indexOf(document.activeElement as HTMLElement)
  const next = at < 0 && step < 0 ? places.at(-1) : places.at((at + step) % places.length)
  if (next) focusOn(next)
}

/** Where the user was before. */
const openers = new WeakMap<Element, HTMLElement>()
const entered = new WeakSet<Element>()

/** What lies over the page keeps one finger from scrolling it. Two make it larger or smaller, and bring the buttons back. */
export const followPinches = () =>
  addEventListener(
    'touchmove',
    (event) => {
      const isOurs = event.touches.length > 1 && !(event.target as Element).closest('.van-image-preview')
      if (isOurs) event.stopPropagation()
    },
    { capture: true, passive: true },
  )

/** `isTyping` says whether the focus may go back into a text: on glass a keyboard would rise for it. */
export function followPopups(isTyping: () => boolean) {
  addEventListener('focusin', ({ target, relatedTarget }) => {
    const popup = (target as Element).closest?.('.van-popup')
    const isFromOutside = popup && relatedTarget && !popup.contains(relatedTarget as Node)
    if (isFromOutside && !openers.has(popup)) openers.set(popup, relatedTarget as HTMLElement)
  })
  const enterOnce = (popup: Node) => {
    if (!(popup instanceof HTMLElement) || !popup.matches('.van-popup') || isClosed(popup) || entered.has(popup)) return
    if (popup.matches('.van-toast')) return justTells(popup)
    entered.add(popup)
    enter(popup)
    const watch = new MutationObserver((changes) => {
      // regions come later than their wheels
      if (!isClosed(popup)) return void (changes.some(({ type }) => type === 'childList') && dress(popup))
      watch.disconnect()
      entered.delete(popup)
      leave(popup, isTyping())
    })
    watch.observe(popup, { attributeFilter: ['class', 'style'], childList: true, subtree: true })
  }
  // all of them slide or fade, but for those that come into the page with their first opening
  for (const begins of ['transitionrun', 'animationstart'])
    addEventListener(begins, (event) => enterOnce(event.target as Node))
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) addedNodes.forEach(enterOnce)
  }).observe(document.body, { childList: true })
}

const isClosed = (popup: HTMLElement) => popup.style.display === 'none' || popup.matches('[class*="-leave-active"]')

/** A message is read, and is no place to be. */
function justTells(message: HTMLElement) {
  message.removeAttribute('role')
  message.removeAttribute('tabindex')
}

function enter(popup: HTMLElement) {
  // a question may have come over it already
  if (!popup.contains(document.activeElement) && frontPopup() === popup) popup.focus({ preventScroll: true })
  dress(popup)
}

function dress(popup: HTMLElement) {
  name(popup)
  const wheel = popup.querySelector<HTMLElement>('.van-picker-column__item--selected')
  if (wheel && document.activeElement === popup) focusOn(wheel)
}

function leave(popup: HTMLElement, isTyping: boolean) {
  const opener = openers.get(popup)
  openers.delete(popup)
  const { activeElement } = document
  const isTaken = activeElement !== document.body && !popup.contains(activeElement)
  if (isTaken || !opener || !isDrawn(opener) || (opener.matches(':read-write') && !isTyping)) return
  opener.focus({ preventScroll: true })
}

const titles = 'h1, h2, h3, .van-picker__title, .van-dialog__header, .van-dialog__message, .van-action-sheet__header'

/** What it is called to whoever hears it: by its title, or as what has opened it. */
function name(popup: HTMLElement) {
  const title = popup.querySelector(titles) ?? openers.get(popup)
  popup.setAttribute('aria-label', title?.getAttribute('aria-label') || title?.textContent!.trim() || '选择')
  popup.setAttribute('aria-modal', 'true')
  for (const wheel of popup.querySelectorAll('.van-picker-column__wrapper')) wheel.setAttribute('role', 'group')
  for (const closer of document.querySelectorAll('.van-overlay[role=button], .van-popup__close-icon'))
    closer.setAttribute('aria-label', '关闭')
}
