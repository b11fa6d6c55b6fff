/** A popup takes the focus, keeps it while it is open, and gives it back. The ready-made controls do not do that. */

/** A popup that is fading away no longer counts. */
const shown = '.van-popup:not(.van-toast):not([class*="-leave-active"])'

export const isVisible = (element: Element) => element.getClientRects().length > 0

/** While there is one, going back closes it (`close-on-popstate`), and not the page with all that was typed into it. */
export const hasPopup = () => frontPopup() !== undefined

export const frontPopup = () =>
  [...document.querySelectorAll<HTMLElement>(shown)]
    .filter(isVisible)
    .sort((a, b) => Number(a.style.zIndex) - Number(b.style.zIndex))
    .at(-1)

export const isInWheel = (element: Element) => element.matches('.van-picker-column__item')

/** A wheel turns by itself: the browser must not scroll it to the focused item. */
export const focusOn = (element: HTMLElement) => element.focus({ preventScroll: isInWheel(element) })

const canStop = (element: HTMLElement) =>
  element.tabIndex >= 0 &&
  !element.matches(':disabled') &&
  isVisible(element) &&
  getComputedStyle(element).visibility === 'visible' &&
  // of a wheel only the chosen item
  (!isInWheel(element) || element.matches('.van-picker-column__item--selected'))

/** After the last place comes the first. */
export function moveFocus(popup: HTMLElement, step: 1 | -1) {
  const places = [...popup.querySelectorAll<HTMLElement>('a[href], button, input, textarea, [tabindex]')].filter(
    canStop,
  )
  const at = places.indexOf(document.activeElement as HTMLElement)
  const next = at < 0 && step < 0 ? places.at(-1) : places.at((at + step) % places.length)
  if (next) focusOn(next)
}

/** Where the focus was before a popup took it. */
const openers = new WeakMap<Element, HTMLElement>()
const entered = new WeakSet<Element>()

/** A popup stops all touches, so that the page does not scroll. Two fingers are let through: they magnify the page. */
export const followPinches = () =>
  addEventListener(
    'touchmove',
    (event) => {
      const isPinch = event.touches.length > 1 && !(event.target as Element).closest('.van-image-preview')
      if (isPinch) event.stopPropagation()
    },
    { capture: true, passive: true },
  )

/** `isTyping` says whether a text field may get the focus back: on a phone the keyboard would open. */
export function followPopups(isTyping: () => boolean) {
  addEventListener('focusin', ({ target, relatedTarget }) => {
    const popup = (target as Element).closest?.('.van-popup')
    const isFromOutside = popup && relatedTarget && !popup.contains(relatedTarget as Node)
    if (isFromOutside && !openers.has(popup)) openers.set(popup, relatedTarget as HTMLElement)
  })
  const enterOnce = (popup: Node) => {
    if (!(popup instanceof HTMLElement) || !popup.matches('.van-popup') || isClosed(popup) || entered.has(popup)) return
    if (popup.matches('.van-toast')) return takeNoFocus(popup)
    entered.add(popup)
    takeFocus(popup)
    const watch = new MutationObserver((changes) => {
      // a wheel's regions are loaded after it has opened
      if (!isClosed(popup)) return void (changes.some(({ type }) => type === 'childList') && prepare(popup))
      watch.disconnect()
      entered.delete(popup)
      giveFocusBack(popup, isTyping())
    })
    watch.observe(popup, { attributeFilter: ['class', 'style'], childList: true, subtree: true })
  }
  // all popups slide or fade in, except those that are drawn for the first time
  for (const begins of ['transitionrun', 'animationstart'])
    addEventListener(begins, (event) => enterOnce(event.target as Node))
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) addedNodes.forEach(enterOnce)
  }).observe(document.body, { childList: true })
}

const isClosed = (popup: HTMLElement) => popup.style.display === 'none' || popup.matches('[class*="-leave-active"]')

/** A message is only read: it takes no focus. */
function takeNoFocus(message: HTMLElement) {
  message.removeAttribute('role')
  message.removeAttribute('tabindex')
}

function takeFocus(popup: HTMLElement) {
  // a question may have opened over it already
  if (!popup.contains(document.activeElement) && frontPopup() === popup) popup.focus({ preventScroll: true })
  prepare(popup)
}

function prepare(popup: HTMLElement) {
  nameForEars(popup)
  const wheel = popup.querySelector<HTMLElement>('.van-picker-column__item--selected')
  if (wheel && document.activeElement === popup) focusOn(wheel)
}

function giveFocusBack(popup: HTMLElement, isTyping: boolean) {
  const opener = openers.get(popup)
  openers.delete(popup)
  const { activeElement } = document
  const isTaken = activeElement !== document.body && !popup.contains(activeElement)
  if (isTaken || !opener || !isVisible(opener) || (opener.matches(':read-write') && !isTyping)) return
  opener.focus({ preventScroll: true })
}

const titles = 'h1, h2, h3, .van-picker__title, .van-dialog__header, .van-dialog__message, .van-action-sheet__header'

/** Tells screen readers what the popup is: its title, or what has opened it. */
function nameForEars(popup: HTMLElement) {
  const title = popup.querySelector(titles) ?? openers.get(popup)
  popup.setAttribute('aria-label', title?.getAttribute('aria-label') || title?.textContent!.trim() || '选择')
  popup.setAttribute('aria-modal', 'true')
  for (const wheel of popup.querySelectorAll('.van-picker-column__wrapper')) wheel.setAttribute('role', 'group')
  for (const closer of document.querySelectorAll('.van-overlay[role=button], .van-popup__close-icon'))
    closer.setAttribute('aria-label', '关闭')
}
