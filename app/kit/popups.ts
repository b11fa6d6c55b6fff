/** An open popup keeps the focus, for users with a keyboard or screen reader. The back key closes it, not the page. */

const openPopupSelector = '.van-popup:not(.van-toast):not([class*="-leave-active"])'

export const isVisible = (element: Element) => element.getClientRects().length > 0

/** While a popup is open, the back key closes only that (`close-on-popstate`), and not the page below. */
export const hasPopup = () => frontPopup() !== undefined

export const frontPopup = () =>
  [...document.querySelectorAll<HTMLElement>(openPopupSelector)]
    .filter(isVisible)
    .sort((a, b) => Number(a.style.zIndex) - Number(b.style.zIndex))
    .at(-1)

export const isInWheel = (element: Element) => element.matches('.van-picker-column__item')

/** Focuses an element. The browser scrolls to it, except in a picker's wheel, which turns to its item by itself. */
export const focusOn = (element: HTMLElement) => element.focus({ preventScroll: isInWheel(element) })

const canTakeFocus = (element: HTMLElement) =>
  element.tabIndex >= 0 &&
  !element.matches(':disabled') &&
  isVisible(element) &&
  getComputedStyle(element).visibility === 'visible' &&
  (!isInWheel(element) || element.matches('.van-picker-column__item--selected'))

/** Keeps Tab and the arrow keys within the popup, and away from the page below. */
export function moveFocus(popup: HTMLElement, step: 1 | -1) {
  const places = [...popup.querySelectorAll<HTMLElement>('a[href], button, input, textarea, [tabindex]')].filter(
    canTakeFocus,
  )
  const at = places.indexOf(document.activeElement as HTMLElement)
  const next = at < 0 && step < 0 ? places.at(-1) : places.at((at + step) % places.length)
  if (next) focusOn(next)
}

const focusBefore = new WeakMap<Element, HTMLElement>()
const openPopups = new WeakSet<Element>()

/**
 * Lets users magnify the screen with two fingers while a popup is open: the popup itself would prevent it.
 * In an image preview two fingers magnify only the picture.
 */
export const allowPinches = () =>
  addEventListener(
    'touchmove',
    (event) => {
      const isPinch = event.touches.length > 1 && !(event.target as Element).closest('.van-image-preview')
      if (isPinch) event.stopPropagation()
    },
    { capture: true, passive: true },
  )

/**
 * When a popup closes, the focus goes back to the element that had it before. If the user has touched the screen, text
 * fields are left out, since the phone would open its keyboard.
 */
export function keepFocusInPopups(isUsingKeyboard: () => boolean) {
  addEventListener('focusin', ({ target, relatedTarget }) => {
    const popup = (target as Element).closest?.('.van-popup')
    const isFromOutside = popup && relatedTarget && !popup.contains(relatedTarget as Node)
    if (isFromOutside && !focusBefore.has(popup)) focusBefore.set(popup, relatedTarget as HTMLElement)
  })
  const openOnce = (popup: Node) => {
    if (!(popup instanceof HTMLElement) || !popup.matches('.van-popup') || isClosed(popup) || openPopups.has(popup))
      return
    if (popup.matches('.van-toast')) return makeUnfocusable(popup)
    openPopups.add(popup)
    takeFocus(popup)
    const watch = new MutationObserver((changes) => {
      // something was added to the open popup, such as the regions of the place picker, which are loaded late
      if (!isClosed(popup)) return void (changes.some(({ type }) => type === 'childList') && prepareControls(popup))
      watch.disconnect()
      openPopups.delete(popup)
      giveFocusBack(popup, isUsingKeyboard())
    })
    watch.observe(popup, { attributeFilter: ['class', 'style'], childList: true, subtree: true })
  }
  // a popup is added to the page when it first opens, and stays there: later it only slides or fades in
  for (const begins of ['transitionrun', 'animationstart'])
    addEventListener(begins, (event) => openOnce(event.target as Node))
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) addedNodes.forEach(openOnce)
  }).observe(document.body, { childList: true })
}

const isClosed = (popup: HTMLElement) => popup.style.display === 'none' || popup.matches('[class*="-leave-active"]')

function makeUnfocusable(message: HTMLElement) {
  message.removeAttribute('role')
  message.removeAttribute('tabindex')
}

function takeFocus(popup: HTMLElement) {
  // a question may have opened over this popup, and taken the focus
  if (!popup.contains(document.activeElement) && frontPopup() === popup) popup.focus({ preventScroll: true })
  prepareControls(popup)
}

function prepareControls(popup: HTMLElement) {
  labelForScreenReaders(popup)
  const wheel = popup.querySelector<HTMLElement>('.van-picker-column__item--selected')
  if (wheel && document.activeElement === popup) focusOn(wheel)
}

function giveFocusBack(popup: HTMLElement, isUsingKeyboard: boolean) {
  const opener = focusBefore.get(popup)
  focusBefore.delete(popup)
  const { activeElement } = document
  const isTaken = activeElement !== document.body && !popup.contains(activeElement)
  if (isTaken || !opener || !isVisible(opener) || (opener.matches(':read-write') && !isUsingKeyboard)) return
  opener.focus({ preventScroll: true })
}

const titles = 'h1, h2, h3, .van-picker__title, .van-dialog__header, .van-dialog__message, .van-action-sheet__header'

function labelForScreenReaders(popup: HTMLElement) {
  const title = popup.querySelector(titles) ?? focusBefore.get(popup)
  popup.setAttribute('aria-label', title?.getAttribute('aria-label') || title?.textContent!.trim() || '选择')
  popup.setAttribute('aria-modal', 'true')
  for (const wheel of popup.querySelectorAll('.van-picker-column__wrapper')) wheel.setAttribute('role', 'group')
  for (const closer of document.querySelectorAll('.van-overlay[role=button], .van-popup__close-icon'))
    closer.setAttribute('aria-label', '关闭')
}
