/** On Android the back key of the phone works like that of a browser. On the first page it leaves the app. */
import { askPhone, onPhone, system } from './bridge.ts'
import { hasPopup } from './popups.ts'
import { depth } from './stack.ts'

export function handleBackKey() {
  if (system !== 'android') return
  onPhone('App', 'backButton', () => {
    if (depth()) history.back()
    // on the first page the browser cannot go back: the app itself sends the event that closes popups
    else if (hasPopup()) dispatchEvent(new PopStateEvent('popstate', { state: history.state }))
    else void askPhone('App', 'minimizeApp')
  })
}
